#include "tests/built/editor/monkey/confinement.h"

#include <fcntl.h>
#include <linux/audit.h>
#include <linux/filter.h>
#include <linux/landlock.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <system_error>

namespace {

namespace fs = std::filesystem;

long Check(long result, const char* what) {
  if (result < 0) throw std::system_error(errno, std::generic_category(), what);
  return result;
}

void RestrictFiles(const fs::path& home, const fs::path& programFolder) {
  // Each version of Landlock knows more rights. The headers of Debian 12 have no name yet for that of version 3.
  constexpr uint64_t Truncate = 1 << 14, All = (Truncate << 1) - 1;
  constexpr uint64_t Read = LANDLOCK_ACCESS_FS_READ_FILE | LANDLOCK_ACCESS_FS_READ_DIR;
  constexpr uint64_t Never = LANDLOCK_ACCESS_FS_EXECUTE | LANDLOCK_ACCESS_FS_MAKE_CHAR | LANDLOCK_ACCESS_FS_MAKE_BLOCK;
  const long version =
      Check(syscall(SYS_landlock_create_ruleset, nullptr, 0, LANDLOCK_CREATE_RULESET_VERSION), "Landlock");
  const landlock_ruleset_attr handled{version >= 3 ? All : version == 2 ? Truncate - 1 : LANDLOCK_ACCESS_FS_REFER - 1};
  const int rules = Check(syscall(SYS_landlock_create_ruleset, &handled, sizeof handled, 0), "Landlock");
  const auto allow = [&](const fs::path& path, uint64_t access) {
    if (!fs::exists(path)) return;
    const int file = Check(open(path.c_str(), O_PATH | O_CLOEXEC), path.c_str());
    if (!fs::is_directory(path)) access &= LANDLOCK_ACCESS_FS_READ_FILE;
    const landlock_path_beneath_attr rule{access & handled.handled_access_fs, file};
    Check(syscall(SYS_landlock_add_rule, rules, LANDLOCK_RULE_PATH_BENEATH, &rule, 0), path.c_str());
    close(file);
  };
  allow(home, All & ~Never);
  allow(programFolder, Read);
  for (const char* path : {"/usr/lib", "/lib", "/usr/share/fonts", "/usr/share/fontconfig", "/usr/share/X11",
                           "/etc/fonts", "/var/cache/fontconfig", "/etc/ld.so.cache", "/etc/localtime", "/proc/self"})
    allow(path, Read);
  Check(syscall(SYS_landlock_restrict_self, rules, 0), "Landlock");
  close(rules);
}

/// Programs, the network, and the changes to files that Landlock does not see in every version.
void RestrictSystemCalls() {
  std::vector<sock_filter> filter;
  const auto load = [&](uint32_t offset) { filter.push_back(BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offset)); };
  const auto answer = [&](uint32_t result) { filter.push_back(BPF_STMT(BPF_RET | BPF_K, result)); };
  const auto answerIf = [&](uint16_t comparison, uint32_t value, uint32_t result) {
    filter.push_back(BPF_JUMP(static_cast<uint16_t>(BPF_JMP | comparison | BPF_K), value, 0, 1));
    answer(result);
  };
  constexpr uint32_t Refuse = SECCOMP_RET_ERRNO | EPERM, Ignore = SECCOMP_RET_ERRNO;
  constexpr uint32_t FirstCallOfOtherAbi = 0x40000000, Fchmodat2 = 452;

  load(offsetof(seccomp_data, arch));
  filter.push_back(BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, AUDIT_ARCH_X86_64, 1, 0));
  answer(Refuse);
  load(offsetof(seccomp_data, nr));
  answerIf(BPF_JGE, FirstCallOfOtherAbi, Refuse);
  for (const uint32_t call : {SYS_execve, SYS_execveat, SYS_truncate, SYS_chown, SYS_fchown, SYS_lchown, SYS_fchownat,
                              SYS_utime, SYS_utimes, SYS_futimesat, SYS_utimensat, SYS_setxattr, SYS_lsetxattr,
                              SYS_fsetxattr, SYS_removexattr, SYS_lremovexattr, SYS_fremovexattr})
    answerIf(BPF_JEQ, call, Refuse);
  // A file that replaces another takes over its permissions, and saving fails when that does.
  for (const uint32_t call : {SYS_chmod, SYS_fchmod, SYS_fchmodat, int{Fchmodat2}}) answerIf(BPF_JEQ, call, Ignore);
  filter.push_back(BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_socket, 1, 0));
  answer(SECCOMP_RET_ALLOW);
  load(offsetof(seccomp_data, args[0]));
  answerIf(BPF_JEQ, AF_UNIX, SECCOMP_RET_ALLOW);
  answer(Refuse);

  const sock_fprog program{static_cast<unsigned short>(filter.size()), filter.data()};
  Check(prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program), "seccomp");
}

}  // namespace

void Confine(const fs::path& home, const fs::path& programFolder) {
  for (const char* variable : {"HOME", "TMPDIR"}) setenv(variable, home.c_str(), 1);
  for (const char* variable : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME"}) unsetenv(variable);
  Check(prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0), "no_new_privs");
  RestrictFiles(home, programFolder);
  RestrictSystemCalls();
}
