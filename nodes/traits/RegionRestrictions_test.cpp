/*
 * Checks that the country stays the same until a change of locale is announced, and that a volume
 * hides certain names in its root but not further down.
 */
#include "nodes/traits/RegionRestrictions.h"

#include "nodes/GraphTest.h"
#include "tests/MountedVolume.h"

namespace {

using VisibilityTest = GraphTest;
using VisibilityAsRoot = GraphTest;

TEST_F(VisibilityTest, TheCountryIsKeptUntilTheLocaleIsSaidToChange) {
  setenv("LC_ALL", "de_DE.UTF-8", 1);
  EXPECT_EQ(TRegionRestrictionManager::UserCountryCode(), "DE");
  // The environment alone changes nothing: the code already read is given until
  // CurrentLocaleChanged.
  setenv("LC_ALL", "fr_FR.UTF-8", 1);
  EXPECT_EQ(TRegionRestrictionManager::UserCountryCode(), "DE");
  TRegionRestrictionManager::CurrentLocaleChanged();
  EXPECT_EQ(TRegionRestrictionManager::UserCountryCode(), "FR");
}

TEST_F(VisibilityAsRoot, AVolumeHidesNamesOnlyInItsRoot) {
  const MountedVolume volume;
  if (!volume.IsMounted()) GTEST_SKIP() << "needs to mount";
  EXPECT_FALSE(FileNode(volume.Path("Temporary Items"))->IsVisible());
  EXPECT_FALSE(FileNode(volume.Path(".dotted"))->IsVisible());
  EXPECT_TRUE(FileNode(volume.Path("other"))->IsVisible());
  // The name that is hidden in the root is an ordinary one inside a folder.
  EXPECT_TRUE(FileNode(volume.Path("folder/Temporary Items"))->IsVisible());
}

}  // namespace
