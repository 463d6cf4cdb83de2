#include "platform/programs.h"

#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>

#include "platform/error_text.h"

std::optional<int> RunProgram(const std::vector<std::string>& arguments, const std::string& folder) {
  std::vector<char*> pointers;
  for (const std::string& argument : arguments) pointers.push_back(const_cast<char*>(argument.c_str()));
  pointers.push_back(nullptr);

  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  if (!folder.empty()) posix_spawn_file_actions_addchdir_np(&actions, folder.c_str());
  posix_spawn_file_actions_addclosefrom_np(&actions, 3);

  // Threads of ours block signals and hosts ignore some: the program begins with the usual ones.
  posix_spawnattr_t attributes;
  posix_spawnattr_init(&attributes);
  sigset_t none, all;
  sigemptyset(&none);
  sigfillset(&all);
  posix_spawnattr_setsigmask(&attributes, &none);
  posix_spawnattr_setsigdefault(&attributes, &all);
  posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);

  pid_t process = 0;
  const int error = posix_spawnp(&process, pointers[0], &actions, &attributes, pointers.data(), environ);
  posix_spawnattr_destroy(&attributes);
  posix_spawn_file_actions_destroy(&actions);
  if (error) {
    KeepLastError(error);
    return {};
  }

  int status = 0;
  while (waitpid(process, &status, 0) < 0) {
    // A host that collects all ended programs may have been faster: the code is lost, the program has ended.
    if (errno != EINTR) return 0;
  }
  return WIFSIGNALED(status) ? 128 + WTERMSIG(status) : WEXITSTATUS(status);
}

bool StartProgram(const std::vector<std::string>& arguments, const std::string& folder) {
  // A shell in between ends at once, so the program has no parent here that would have to collect it. The arguments
  // reach it as they are: the shell never reads them as commands. Of itself it would also run any text as a script, and
  // on some volumes all files are executable. Some hosts set LD_LIBRARY_PATH to libraries of their own, with which a
  // browser would not start.
  std::vector<std::string> shell = {"/bin/sh", "-c",
                                    "case \"$1\" in */*) [ -f \"$1\" ] && [ -x \"$1\" ] &&\n"
                                    "case \"$(head -c 4 <\"$1\")\" in '#!'*|?ELF) ;; *) false;; esac;;\n"
                                    "*) command -v -- \"$1\" >/dev/null;; esac || exit 127\n"
                                    "unset LD_LIBRARY_PATH\n"
                                    "\"$@\" </dev/null >/dev/null 2>&1 &",
                                    "sh"};
  shell.insert(shell.end(), arguments.begin(), arguments.end());
  const std::optional<int> result = RunProgram(shell, folder);
  if (result && *result != 0) KeepLastError(ENOENT);
  return result == 0;
}

bool OpenExternally(const std::string& pathOrAddress) {
  return StartProgram({"xdg-open", pathOrAddress});
}
