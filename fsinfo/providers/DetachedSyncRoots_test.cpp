/*
 * Feeds domains with made-up storage paths to the shared roots and compares the answers as text.
 * Sync and Seed turn paths into domains and the returned URLs back into one joined string, so a
 * single comparison checks content and order. The tests depend on the order of their calls,
 * because each call starts from the roots the last one left.
 */
#include "fsinfo/providers/DetachedSyncRoots.h"

#include <gtest/gtest.h>

#include "tests/TemporaryFolder.h"

namespace {

class DetachedSyncRootsTest : public testing::Test {
 protected:
  using Storage = std::vector<std::vector<tamsket::Path>>;  // of each domain

  // The roots are shared by the whole process, so they are emptied after each test; otherwise the
  // next one would start with them.
  ~DetachedSyncRootsTest() override { Sync({}); }

  // Both give the paths that are answered, one after the other, or "null".
  static std::string Sync(const Storage& storage) {
    return Text(TDetachedSyncRoots::Sync(Domains(storage)));
  }
  static std::string Seed(const Storage& storage) {
    return Text(TDetachedSyncRoots::SetTemporaryDetachedItemsForProviders(Domains(storage)));
  }
  static bool IsDetached(const char* path) {
    return TDetachedSyncRoots::IsDetached(URLFrom(path, /*isDirectory=*/false).get());
  }

 private:
  static YBProviderDomain::List Domains(const Storage& storage) {
    YBProviderDomain::List domains;
    for (const auto& paths : storage)
      domains.push_back(YBProviderDomain::with({.storagePaths = paths}));
    return domains;
  }
  static std::string Text(const TRef<ZvArray*>& urls) {
    if (!urls) return "null";
    std::string text;
    // There is no separator, but each path starts with a slash: /S and /T become "/S/T".
    for (const TRef<ZvObject*>& url : *urls) text += static_cast<ZvURL*>(url.get())->path()->utf8();
    return text;
  }
};

TEST_F(DetachedSyncRootsTest, SyncAnswersTheNewRootsAndThenTheLostOnes) {
  EXPECT_EQ(Sync({{"/R", "/S", "/T"}}), "/S/T");
  EXPECT_EQ(Sync({{"/R", "/S", "/T"}}), "null");
  EXPECT_TRUE(IsDetached("/S"));
  // The first URL of a domain is not detached, and neither is a child of a detached root.
  EXPECT_FALSE(IsDetached("/R") || IsDetached("/S/child") ||
               TDetachedSyncRoots::IsDetached(nullptr));
  // /T stays and is not mentioned; the new /U comes before the lost /S.
  EXPECT_EQ(Sync({{"/R", "/T", "/U"}}), "/U/S");
  EXPECT_FALSE(IsDetached("/S"));
  EXPECT_EQ(Sync({}), "/T/U");
}

TEST_F(DetachedSyncRootsTest, ARootThatTwoDomainsNameChangesOnce) {
  EXPECT_EQ(Sync({{"/A", "/S"}, {"/B", "/S"}}), "/S");
  EXPECT_EQ(Sync({{"/A", "/S"}, {"/B", "/S"}}), "null");
}

TEST_F(DetachedSyncRootsTest, AssumedRootsLastUntilTheNextSync) {
  EXPECT_EQ(Seed({{"/R", "/S"}}), "/S");
  EXPECT_TRUE(IsDetached("/S"));
  // /S was assumed and never found, so its end is no change.
  EXPECT_EQ(Sync({{"/R"}}), "null");
  EXPECT_FALSE(IsDetached("/S"));

  // Once Sync has found /T, an assumption is refused and /S does not become detached.
  Sync({{"/R", "/T"}});
  EXPECT_EQ(Seed({{"/R", "/S"}}), "null");
  EXPECT_FALSE(IsDetached("/S"));
}

TEST_F(DetachedSyncRootsTest, AFileReferenceCountsAsItsPath) {
  const TemporaryFolder folder;
  Sync({{"/R", folder.Path()}});
  const TRef<ZvURL*> url = URLFrom(folder.Path(), /*isDirectory=*/true);
  // The root was given as a path and is asked for as a file reference, so this holds only if
  // IsDetached converts it first.
  EXPECT_TRUE(TDetachedSyncRoots::IsDetached(QkURLCreateFileReferenceURL(url.get()).get()));
}

}  // namespace
