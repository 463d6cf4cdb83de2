/*
 * Covers resource containers, the shared module with its users, its folders, and the services and
 * memory offered to other libraries. Image builds container bytes in memory, which the container
 * tests load directly or through a stream and the module tests embed. Tests with the Module
 * fixture keep user data in a temporary folder of their own. ZModuleUser objects hold the one
 * shared module, so their scopes decide when it ends.
 */
#include "core/module/module.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <future>
#include <random>
#include <thread>

#include "core/io/zlib_stream.h"
#include "core/module/module_use.h"
#include "core/threads/thread.h"
#include "platform/folders.h"
#include "platform/limited_wait.h"
#include "tests/support/failure_message.h"

namespace fs = std::filesystem;

namespace {

// Both texts go into the tag as they are, so a test can write odd element names and malformed
// attributes.
struct Entry {
  const char* element;
  const char* attributes;
};

/// A container whose data is "logo", and "other" compressed behind it.
std::vector<uint8_t> Image(std::initializer_list<Entry> entries) {
  ZMemoryStream data;
  data.Write("logo", 4);
  // Finish completes the compressed data, which takes 13 bytes. With "logo" before it, the data
  // part is 17 bytes long.
  ZZLibStream compressor;
  compressor.OpenForWriting(data);
  compressor.Write("other", 5);
  compressor.Finish();
  std::string index = "<solution><resources>";
  for (const Entry& entry : entries) index += std::string("<") + entry.element + " " + entry.attributes + "/>";
  index += "</resources></solution>";
  ZMemoryStream image;
  // The layout is a header of 12 bytes, then the index, then the data. The last two header fields
  // give the lengths of those parts, and offsets in the index count from the start of the data.
  const uint32_t header[3] = {0, static_cast<uint32_t>(index.size()), static_cast<uint32_t>(data.GetSize())};
  image.Write(header, sizeof header);
  image.Write(index.data(), static_cast<int64_t>(index.size()));
  image.Write(data.GetBytes().data(), data.GetSize());
  return {image.GetBytes().begin(), image.GetBytes().end()};
}

}  // namespace

TEST(ResourceContainer, OpensResources) {
  // An element counts when its name begins with "resource" in any case, so "xresource" is passed
  // over and its id is not found. The size "4x" is read as 4.
  const std::vector<uint8_t> image = Image({{"resourceEq", "id=Logo offset=0 size=4x"},
                                            {"RESOURCEx", "id=other offset=4 size=13 compressed=1"},
                                            {"xresource", "id=zstyle"}});
  ZResourceContainer inPlace, loaded;
  inPlace.LoadFromMemory(image);
  ZMemoryStream saved;
  inPlace.Save(saved);
  saved.Seek(0);
  loaded.Load(saved);
  // The stream is reset before anything is opened, so `loaded` has to live on bytes of its own.
  saved.Reset();
  for (const ZResourceContainer* container : {&inPlace, &loaded}) {
    ZMemoryStream first = container->OpenResource("LOGO");
    EXPECT_EQ(first.ReadRest(), "logo");
    // Opening again starts at the beginning, although the first stream has been read to its end.
    EXPECT_EQ(container->OpenResource("logo").ReadRest(), "logo");
    EXPECT_EQ(container->OpenResource("other").ReadRest(), "other");
    EXPECT_EQ(MessageOf([&] { container->OpenResource("zstyle"); }), "Cannot find requested resource (zstyle).");
  }
}

TEST(ResourceContainer, RefusesWhatLiesOutside) {
  ZResourceContainer container;
  container.LoadFromMemory(Image({{"resource", "id=kept offset=0 size=4"}}));
  // The data has 17 bytes, so size 18 runs one byte over and offset 18 starts behind the end even
  // with nothing to read. In the last case the sum of offset and size does not fit 64 bits, so a
  // plain addition could not be relied on to refuse it.
  for (const char* place : {"offset=0 size=18", "offset=18 size=0", "offset=-1 size=1", "offset=1 size=-1",
                            "offset=9223372036854775807 size=9223372036854775807"}) {
    const std::string attributes = std::string("id=x ") + place;
    const auto image = Image({{"resource", attributes.c_str()}});
    EXPECT_EQ(MessageOf([&] { container.LoadFromMemory(image); }), "Cannot find requested resource (x).") << place;
  }
  EXPECT_EQ(MessageOf([&] {
              container.LoadFromMemory(Image({{"resource", "id=x offset=0"}}));
            }),
            "Could not find required attribute (size).");
  const auto image = Image({{"resource", "id=x offset=0 size=4"}});
  // These lengths cut the image in different places: no bytes at all, one byte short of the
  // 12-byte header, inside the index, and one byte before the end of the data.
  for (size_t size : {size_t{0}, size_t{11}, size_t{40}, image.size() - 1})
    EXPECT_EQ(MessageOf([&] { container.LoadFromMemory(std::span(image).first(size)); }),
              "Could not read required data from stream.");
  // The refused loads have left the container with the index it had before.
  EXPECT_EQ(container.GetIndex().GetSubItems()[0].GetSubItems()[0].GetAttribute("id"), "kept");
}

TEST(ResourceContainer, ReadsNoMoreThanItsHeaderAnnounces) {
  const auto image = Image({{"resource", "id=x offset=0 size=4"}});
  // The zeros follow a good image and must stay unread. The 0xFF bytes announce two parts of
  // 4294967295 bytes each, which must be refused as too large.
  const std::vector<uint8_t> gap(1 << 20), rubbish(1 << 20, 0xFF);
  ZMemoryStream file;
  for (const auto& part : {image, gap}) file.Write(part.data(), std::ssize(part));
  file.Seek(0);
  ZResourceContainer container;
  container.Load(file);
  EXPECT_EQ(file.GetPosition(), std::ssize(image));
  file.SetData(rubbish.data(), std::ssize(rubbish));
  EXPECT_EQ(MessageOf([&] { container.Load(file); }), "Invalid file contents. The file is too large.");
  EXPECT_EQ(container.OpenResource("x").ReadRest(), "logo");
}

class Module : public testing::Test {
 protected:
  Module() {
    // The random number keeps test runs at the same time out of each other's folders.
    folder = fs::temp_directory_path() / ("module_test_" + std::to_string(std::random_device()()));
    SetKnownFolder(KnownFolder::UserData, folder.string());
  }
  ~Module() override {
    SetKnownFolder(KnownFolder::UserData, {});
    fs::remove_all(folder);
  }
  fs::path folder;
};

TEST_F(Module, LivesAsLongAsItsUsers) {
  const auto image = Image({{"resource", "id=logo offset=0 size=4"}});
  ZModule::SetEmbeddedResources(image);
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; i++)
    threads.emplace_back([] {
      // Users come and go on four threads at once, so the module may end and be made again between
      // rounds. Within a round both users must see the same object, although they name different
      // products.
      for (int n = 0; n < 50; n++) {
        ZModuleUser first("Maker Product"), second("Another");
        EXPECT_EQ(&*first, &*second);
        EXPECT_EQ(second->GetResources().OpenResource("logo").ReadRest(), "logo");
      }
    });
  for (std::thread& thread : threads) thread.join();
  // With no user left, the next one gets a new module, which finds no embedded resources any more.
  ZModule::SetEmbeddedResources({});
  ZModuleUser next("");
  EXPECT_EQ(next->GetDisplayName(), "core_tests");
  EXPECT_TRUE(next->GetResources().IsEmpty());
}

// A process that ends at that moment must not destroy what those threads use.
TEST_F(Module, IsInUseUntilTheThreadsOfItsLastUserHaveEnded) {
  struct Worker final : ZThread {
    explicit Worker(bool& wasInUse) : wasInUse(wasInUse) { autoDelete = true; }
    // The destructor runs last in the worker's life, so it shows whether the module still counted
    // as in use at that point.
    ~Worker() override { wasInUse = IsModuleInUse(); }
    int Run() override {
      while (!IsStopRequested()) Wait(1000);
      return 0;
    }
    bool& wasInUse;
  };
  bool wasInUse = false;
  {
    const ZModuleUser module;
    (new Worker(wasInUse))->Resume();
  }
  // The flag is set only in the worker's destructor, so leaving the scope above must have stopped
  // the worker and waited for its end.
  EXPECT_TRUE(wasInUse);
  EXPECT_FALSE(IsModuleInUse());

  std::promise<void> answer;
  // The job blocks until the promise is answered, so RunWithin has to give up on it. It then keeps
  // the module in use after the last user has gone, until it is answered and released.
  const auto job = [received = answer.get_future().share()] { received.wait(); };
  {
    const ZModuleUser module;
    EXPECT_FALSE(RunWithin(5, job));
  }
  EXPECT_TRUE(IsModuleInUse());
  answer.set_value();
  while (IsModuleInUse()) ReleaseLateJobs();
}

TEST_F(Module, KeepsSettingsApartFromThoseOfOtherProducts) {
  // A user without a name takes this global product name. It is put back below because later tests
  // share it, and EXPECT_EQ lets the test go on to that line even when it fails.
  const char* const before = std::exchange(ZModule::ProductName, "Tarnwell Other");
  EXPECT_EQ(ZModuleUser()->GetModuleDataPath().ToUTF8(), (folder / "Tarnwell/Tarnwell Other").string());
  ZModule::ProductName = before;
}

TEST_F(Module, FindsItsFiles) {
  ZModuleUser module("Tarnwell Test");
  // The first word of the product name becomes the outer folder. The product's own folder and
  // other data folders lie side by side in it, and asking for their paths creates them.
  const fs::path maker = folder / "Tarnwell";
  EXPECT_EQ(module->GetModuleDataPath().ToUTF8(), (maker / "Tarnwell Test").string());
  EXPECT_TRUE(fs::is_directory(maker / "Tarnwell Test"));
  EXPECT_EQ(module->GetDataPath("Other").ToUTF8(), (maker / "Other").string());
  EXPECT_TRUE(fs::is_directory(maker / "Other"));
  // Documentation that does not exist gives an empty text instead of an exception.
  EXPECT_TRUE(module->LoadDocumentation("FPresets").IsEmpty());
  fs::create_directories(maker / "Data/DocEffects");
  // The carriage return is dropped on loading, the UTF-8 bytes are kept, and the name works with
  // or without its extension.
  std::ofstream(maker / "Data/DocEffects/FPresets.txt") << "a\r\n\xC3\xA9";
  EXPECT_EQ(module->LoadDocumentation("FPresets").ToUTF8(), "a\n\xC3\xA9");
  EXPECT_EQ(module->LoadDocumentation("FPresets.txt").ToUTF8(), "a\n\xC3\xA9");
}

TEST(ModuleArguments, OwnedObjectsAreDeletedOnce) {
  struct Object final : ArgumentObject {
    explicit Object(int& deleted) : deleted(deleted) {}
    ~Object() override { deleted++; }
    int& deleted;
  };
  int owned = 0, borrowed = 0;
  Object other(borrowed);
  {
    ArgumentRecord record{{ArgumentSlot::Owning(std::make_unique<Object>(owned)), ArgumentSlot::Borrowing(&other)}};
    // A slot filled after construction must be released as well. Slot 2 gets a kind but no object,
    // and the end of the record has to cope with that.
    record.slots[3] = ArgumentSlot::Owning(std::make_unique<Object>(owned));  // as a service does
    record.slots[2].kind = 2;
  }
  EXPECT_EQ(owned, 2);
  EXPECT_EQ(borrowed, 0);
}

TEST(ModuleServices, AreFoundByNameInAnyCase) {
  struct Serving final : ZModule {
    Serving() : ZModule("/nowhere/Test.so", "") {
      AddService("Twice", [](ArgumentRecord& arguments) { return static_cast<int64_t>(2 * arguments.slots[0].value); });
    }
    // The base class offers this method as a service, so calling it by name must reach this
    // override with the text of slot 0. It is const, hence the mutable member.
    void RegisterAllPlugins(const ZString& path) const override { folder = path; }
    mutable ZString folder;
  } module;
  EXPECT_EQ(module.documentationName, "Doc");
  ArgumentRecord number{{{1, 21}}}, text{{ArgumentSlot::Borrowing("/plug-ins")}};
  EXPECT_EQ(module.CallService("twice", number), 42);
  // An unknown name answers -1 and does not throw.
  EXPECT_EQ(module.CallService("Thrice", number), -1);
  EXPECT_EQ(module.CallService("zregisterallplugins", text), 0);
  EXPECT_EQ(module.folder, "/plug-ins");
}

TEST(LibraryMemory, GrowsAndFreesBlocksForOtherLibraries) {
  // Four bytes hold "abc" and its terminator, so the text can still be compared after the block
  // has grown.
  auto* block = static_cast<char*>(LibraryMemory.allocate(4));
  std::memcpy(block, "abc", 4);
  block = static_cast<char*>(LibraryMemory.reallocate(block, 100'000));
  EXPECT_STREQ(block, "abc");
  // Size zero frees the block and answers null, so the old pointer must not be used after this.
  EXPECT_EQ(LibraryMemory.reallocate(block, 0), nullptr);
  EXPECT_EQ(LibraryMemory.reallocate(nullptr, 0), nullptr);
  LibraryMemory.release(LibraryMemory.reallocate(nullptr, 8));
  EXPECT_EQ(MessageOf([] { LibraryMemory.release(nullptr); }), "NULL cannot be released.");
  EXPECT_EQ(MessageOf([] { LibraryMemory.allocate(uint64_t{1} << 62); }), "Out of memory.");
}
