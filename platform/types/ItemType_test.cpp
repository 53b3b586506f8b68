// These tests use the machine's own MIME database.
#include "platform/types/ItemType.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <cctype>
#include <cstdio>
#include <sstream>

#include "platform/items/ResourceValues.h"
#include "platform/items/URLFacts.h"
#include "tests/FakeSources.h"
#include "tests/TemporaryFolder.h"

namespace {

// Says that the path is no directory even when it is one, so the folder cases show that the type
// does not rest on this hint.
TRef<ZvURL*> URLOf(const std::string& path) {
  return ZvURL::fileURL(ZvString::withFileName(path).get(), /*isDirectory=*/false);
}

// Turns any failure into "(error)", which lets the table of cases expect a failure like any other
// result.
std::string TypeOf(const TRef<ZvURL*>& url) {
  TRef<ZvObject*> value;
  if (QkURLCopyResourcePropertyForKey(url.get(), kQkURLTypeIdentifierKey, value)) return "(error)";
  return value->description();
}

TEST(ItemType, ComesFromTheKindOfItemThenTheNameThenTheContents) {
  const TemporaryFolder folder;
  ASSERT_EQ(mkfifo(folder.Path("pipe").c_str(), 0600), 0);
  // The cases go down the order of decision. "folder.png" and "link.png" show that the kind of
  // item beats the extension. The ".png" file with PDF contents shows that a name with one
  // candidate beats the contents. "paper" and "words.nobodys" match no rule, so their contents
  // decide, and "font.otf" needs its contents because several types may claim the extension.
  const std::pair<std::string, std::string> cases[] = {
      {folder.MakeFolder("folder.png"), "inode/directory"},
      {folder.MakeFolder("Tool.app"), ZbTypeApplication()->description()},
      {folder.MakeLink("link.png", "pipe"), "inode/symlink"},
      {folder.Path("pipe"), "inode/fifo"},
      {folder.Write("no UTF-8 \xFF.png", "%PDF-1.4"), "image/png"},
      {folder.Write("paper", "%PDF-1.4"), "application/pdf"},
      {folder.Write("words.nobodys", "some words"), "text/plain"},
      {folder.Write("font.otf", "OTTO...."), "font/otf"},
      {folder.Write("empty"), "application/x-zerosize"},
      {folder.Path("missing.png"), "(error)"}};
  for (const auto& [path, type] : cases) EXPECT_EQ(TypeOf(URLOf(path)), type) << path;
}

TEST(ItemType, AFileThatBecameDatalessAfterItsListingIsNotRead) {
  const TemporaryFolder folder;
  const TRef<ZvURL*> url = URLOf(folder.Write("paper", "%PDF-1.4"));
  ItemFacts facts;
  // Loads the facts while the file still has its contents. They are out of date after
  // MakeDataless(), so only the fresh check in TypeFromContents() can notice the change.
  ASSERT_EQ(KnowFacts(url.get(), kTypeFacts, facts), kNoError);
  MakeDataless(folder.Path("paper"));
  // Plain bytes, because the name "paper" suggests nothing better; "application/pdf" would mean
  // that the file was read.
  EXPECT_EQ(TypeOf(url), "application/octet-stream");
}

TEST(ItemType, ContentsAreReadOnlyWhenAskedForAndThenKept) {
  const TemporaryFolder folder;
  const TRef<ZvURL*> url = URLOf(folder.Write("paper", "%PDF-1.4"));
  ResourceKeySet keys;
  keys.add(ResourceKey::ContentType);
  ASSERT_FALSE(QkURLPrefetchResourceProperties(url.get(), keys));
  // The prefetch succeeds but leaves the type out, since "paper" could only be told by its
  // contents.
  EXPECT_FALSE(_QkURLCopyResourcePropertyForKeyFromCache(url.get(), ZvURLContentTypeKey));

  EXPECT_EQ(TypeOf(url), "application/pdf");
  folder.Write("paper", "some words");
  // Still the old answer, although the file has changed: the type was kept when it was first asked
  // for.
  EXPECT_EQ(TypeOf(url), "application/pdf");
  // Clearing the description is expected to drop the kept type too, so the next question reads the
  // new contents.
  QkURLClearResourcePropertyCacheForKey(url.get(), kQkURLLocalizedTypeDescriptionKey);
  EXPECT_EQ(TypeOf(url), "text/plain");
}

std::string Output(const std::string& command) {
  std::string output;
  FILE* const pipe = popen(command.c_str(), "r");
  // `byte` is an int so that the byte 0xFF stays distinct from EOF.
  for (int byte; (byte = getc(pipe)) != EOF;) output.push_back(static_cast<char>(byte));
  pclose(pipe);
  return output;
}

// The database gives some extensions to several types. There gio asks the contents.
bool IsClaimedByBoth(const std::string& path, const std::string& ours, const std::string& theirs) {
  // Read once for all calls. Cutting out fields 2 and 3 leaves lines such as "font/otf:*.otf".
  static const auto& globs = *new std::string(Output("cut -d: -f2,3 /usr/share/mime/globs2"));
  // The newline ends the pattern, so that ":*.htm" is not found in a line for "*.html".
  std::string glob = ":*" + std::filesystem::path(path).extension().string() + "\n";
  for (char& letter : glob) letter = static_cast<char>(std::tolower(letter));
  return globs.find(ours + glob) != globs.npos && globs.find(theirs + glob) != globs.npos;
}

// Over a sample of the system's files, evenly spread; `./endurance types` takes all of them.
TEST(ItemType, AgreesWithGioWhereverTheNameDecides) {
  std::vector<std::string> paths;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(
           "/usr/share", std::filesystem::directory_options::skip_permission_denied)) {
    // gio calls every empty file empty, whatever its name.
    if (!entry.is_symlink() && entry.is_regular_file() && entry.file_size() > 0 &&
        ZbType::typeWithFileName(entry.path().filename().string()))
      paths.push_back(entry.path());
  }
  const char* const runs = std::getenv("TAMSKET_RUNS");
  // Adding 1 keeps the step above zero when there are fewer paths than runs, and the sample within
  // the number of runs. With 10000 paths and 500 runs the step is 21, which takes 477 files.
  const size_t step = paths.size() / (runs ? std::stoul(runs) : 500) + 1;
  std::vector<std::string> sample;
  std::string list;
  for (size_t i = 0; i < paths.size(); i += step) {
    sample.push_back(paths[i]);
    // A zero byte ends each path, as `xargs -0` expects, so spaces and newlines in names do no
    // harm.
    list += paths[i] + '\0';
  }
  ASSERT_FALSE(sample.empty());

  const TemporaryFolder folder;
  // gio is asked about many files at once. Its answers are matched to the sample by order alone,
  // two for each file: the type by contents, then the type by name.
  std::istringstream answers(
      Output("GIO_USE_VFS=local xargs -0 -a " + folder.Write("list", list) +
             " gio info -a standard::content-type,standard::fast-content-type"
             " | sed -n 's/^ *standard::[a-z-]*content-type: //p'"));
  for (const std::string& path : sample) {
    std::string theirs, theirsByName;
    ASSERT_TRUE(answers >> theirs >> theirsByName) << "gio gave no answer for " << path;
    const std::string ours = TypeOf(URLOf(path));
    // Agreeing with either of gio's answers is enough, as is a type that shares the extension with
    // gio's.
    EXPECT_TRUE(ours == theirs || ours == theirsByName || IsClaimedByBoth(path, ours, theirs))
        << path << " is " << ours << ", but for gio " << theirs;
  }
}

}  // namespace
