/*
 * Compares URLs of real files in a temporary folder, since their identity comes from the file
 * system.
 */
#include "foundation/CompareObjects.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "platform/items/URL.h"
#include "tests/TemporaryFolder.h"

namespace {

TEST(CompareObjects, UrlsOfOneFileAreEqualWhateverTheirNames) {
  const TemporaryFolder folder;
  const auto url = [&](const char* name) {
    return ZvURL::fileURL(ZvString::withFileName(folder.Path(name)).get(), false);
  };
  folder.Write("file");
  folder.Write("other");
  // A hard link is a second name of the same file: the URLs differ, the identity does not.
  std::filesystem::create_hard_link(folder.Path("file"), folder.Path("link"));

  EXPECT_TRUE(CompareQkObjects(url("file").get(), url("link").get()));
  EXPECT_FALSE(CompareQkObjects(url("file").get(), url("other").get()));
  // Files that do not exist have no identity to share; equal URLs, as in the next check, need
  // none.
  EXPECT_FALSE(CompareQkObjects(url("gone").get(), url("gone too").get()));
  EXPECT_TRUE(CompareQkObjects(url("gone").get(), url("gone").get()));
  EXPECT_FALSE(CompareQkObjects(url("file").get(), url("file")->path().get()));
}

}  // namespace
