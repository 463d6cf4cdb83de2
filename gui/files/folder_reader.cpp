/*
 * Puts each question about a folder to a helper thread and waits a short time for it. An answer in
 * time is returned directly. A late one stays on the desk, the GUI thread is told through
 * OnAnswer, and the same question then collects it. Questions are told apart by their text alone,
 * so it must hold everything the answer depends on. The desk is shared with the running reads and
 * so survives the reader.
 */
#include "gui/files/folder_reader.h"

#include <chrono>
#include <map>
#include <mutex>

#include "core/io/path_text.h"
#include "gui/files/directory_look.h"
#include "platform/limited_wait.h"

struct ZFolderReader::Question {
  std::any answer;
  bool isAnswered = false;
  bool isLate = false;  // nobody waits for it
  std::chrono::steady_clock::time_point answerTime;

  // A question without an answer does not age: it stays open and counts towards the limit however
  // long its folder hangs. An answer is kept at 1999 ms and dropped at 2000 with the default
  // Freshness.
  bool IsOutdated() const {
    return isAnswered && std::chrono::steady_clock::now() - answerTime >= std::chrono::milliseconds(Freshness);
  }
};

/// The questions whose answers did not come in time, until they are asked again.
struct ZFolderReader::Desk {
  std::mutex lock;
  std::map<std::u16string, std::shared_ptr<Question>> open;  // under lock, as the questions

  ZFolderReader* reader = nullptr;  // GUI thread; null once that is gone

  // Runs from a posted event, by which time the reader may have been destroyed; the event itself
  // keeps the desk alive.
  void ReportAnswer() {
    if (reader) reader->OnAnswer.Fire(reader);
  }
};

ZFolderReader::ZFolderReader() : desk(std::make_shared<Desk>()), icons(std::make_shared<ZDirectoryIcons>()) {
  desk->reader = this;
}

ZFolderReader::~ZFolderReader() {
  desk->reader = nullptr;
}

std::optional<std::any> ZFolderReader::Ask(const ZString& text, std::function<std::any()> read) {
  constexpr int MostAtOnce = 4;  // each holds a thread, perhaps for ever
  const std::u16string key = text.ToWide();
  // The caller must hold the lock. The answer is moved out and its entry erased, so it serves one
  // call, and the next one reads the folder anew.
  const auto take = [&]() -> std::optional<std::any> {
    const auto found = desk->open.find(key);
    if (found == desk->open.end() || !found->second->isAnswered) return std::nullopt;
    std::any answer = std::move(found->second->answer);
    desk->open.erase(found);
    return answer;
  };
  const auto question = std::make_shared<Question>();
  {
    const std::lock_guard hold(desk->lock);
    // Before take, or a stale answer could be handed out.
    std::erase_if(desk->open, [](const auto& each) { return each.second->IsOutdated(); });
    if (auto answer = take()) return answer;
    const auto isUnderWay = [](const auto& each) { return !each.second->isAnswered; };
    // An entry still found here has no answer yet, so asking again returns at once instead of
    // starting a second read. With four reads under way a fifth question is not even noted down;
    // its asker can try again at the next OnAnswer.
    if (desk->open.contains(key) || std::ranges::count_if(desk->open, isUnderWay) >= MostAtOnce) return std::nullopt;
    desk->open[key] = question;
  }
  // It holds the desk and the question but not this object, which may be gone when the read ends.
  // The read runs outside the lock, so a hanging folder does not block other questions.
  const auto answer = [desk = desk, question, read = std::move(read)] {
    std::any found = read();
    const std::lock_guard hold(desk->lock);
    question->answer = std::move(found);
    question->answerTime = std::chrono::steady_clock::now();
    question->isAnswered = true;
    if (question->isLate) GlobalEventProcessor.Post([desk] { desk->ReportAnswer(); });
  };
  try {
    RunWithin(Patience, answer);
  } catch (const std::system_error&) {  // there is no thread to be had
    // Without a thread the read runs here, and this call lasts as long as the folder takes.
    answer();
  }
  const std::lock_guard hold(desk->lock);
  // Set under the same lock as isAnswered, so no answer gets lost: either it is there already and
  // take returns it, or the read finds isLate set and posts the event.
  question->isLate = !question->isAnswered;
  return take();
}

template <class Answer>
std::optional<Answer> ZFolderReader::Ask(const ZString& question, std::function<Answer()> read) {
  // An exception becomes a default answer, such as false or a Listing with isReadable false. An
  // empty optional therefore means that there is no answer yet, not that the folder failed.
  std::optional<std::any> answer = Ask(question, std::function<std::any()>([read = std::move(read)]() -> std::any {
                                         try {
                                           return read();
                                         } catch (...) {  // a folder that cannot be read
                                           return Answer();
                                         }
                                       }));
  if (!answer) return std::nullopt;
  return std::any_cast<Answer>(std::move(*answer));
}

std::optional<bool> ZFolderReader::HasSubfolders(const ZString& path) {
  // The leading word keeps questions about one path apart. It also ties each text to one answer
  // type, without which the any_cast above would throw.
  return Ask<bool>("subfolders " + path, [path] { return ZFile::HasSubdirectories(path); });
}

std::optional<bool> ZFolderReader::IsAccessible(const ZString& path) {
  return Ask<bool>("accessible " + path, [path] { return ZFile::IsAccessibleDirectory(path); });
}

std::optional<PathKind> ZFolderReader::GetKind(const ZString& path) {
  return Ask<PathKind>("kind " + path, [path] { return GetPathKind(PathToSystem(path)); });
}

std::optional<ZFolderReader::Look> ZFolderReader::GetLook(const ZString& path) {
  // The read shares ownership of the icons, since it may outlast the reader.
  return Ask<Look>("look " + path, [path, icons = icons] { return Look{icons->Load(path), ReadDirectoryFont(path)}; });
}

std::optional<ZStringList> ZFolderReader::ListFolders(const ZString& path) {
  return Ask<ZStringList>("folders " + path, [path] {
    ZStringList names;
    for (auto& entry : ZFile::GetFileList(path, true, false)) names.Add(std::move(entry.name));
    names.Sort();
    return names;
  });
}

std::optional<ZFolderReader::Listing> ZFolderReader::List(const ZString& path, bool folders,
                                                          const std::optional<ZFile::FileTypes>& types) {
  ZString question = (folders ? "files and folders " : "files ") + path;
  // The extensions belong to the text, or a list with other types could collect this answer.
  if (types)
    for (const ZFileType& type : *types) question += " " + type.extensions.Join(";");
  return Ask<Listing>(question, [path, folders, types, icons = icons] {
    Listing listing;
    for (ZFile::FileEntry& entry : ZFile::GetFileList(path, folders, true, types ? &*types : nullptr)) {
      ZBitmap icon = entry.isDirectory ? icons->Load(CombinePaths(path, entry.name)) : ZBitmap();
      listing.items.push_back({std::move(entry), std::move(icon)});
    }
    // Reached only if nothing above has thrown.
    listing.isReadable = true;
    return listing;
  });
}
