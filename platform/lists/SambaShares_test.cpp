/*
 * Publishes shares as files in a folder of the test's home and checks which of them the list
 * shows, that it refuses changes, and that it tells its observers.
 */
#include "platform/lists/SambaShares.h"

#include "platform/lists/ListTest.h"

namespace {

class SambaSharesTest : public ListTest {
 protected:
  // The list is made straight from its source, since XjSharedFileListCreate would read the
  // system's folder.
  SambaSharesTest() { fList = ListOn(std::make_unique<SambaShares>(fHome.Path("shares"))); }

  void Publish(const std::string& file, const std::string& lines) {
    fHome.MakeFolder("shares");
    fHome.Write("shares/" + file, "#VERSION 2\n" + lines + "\nusershare_acl=S-1-1-0:R\n");
  }
};

TEST_F(SambaSharesTest, ListsTheSoundSharesAndChangesNone) {
  // The folder does not exist yet, which gives an empty list and no error.
  EXPECT_EQ(Names(), "");
  Publish("music", "path=" + fHome.MakeFolder("Songs") + "\nsharename=Music");
  Publish("old", "path=/srv");
  Publish(":tmpAb12Cd", "path=/srv");
  Publish("relative", "path=srv");
  Publish("empty", "");

  // Entries follow the names of the files. "Music" takes its capital from the sharename line, and
  // "old", which has none, is named after its file.
  EXPECT_EQ(Names(), "Music old");
  EXPECT_EQ(TargetOf(Item("Music")), fHome.Path("Songs"));
  EXPECT_EQ(XjSharedFileListItemRemove(fList, Item("old").get()), kENOTSUP);
  EXPECT_FALSE(Insert("new"));
}

TEST_F(SambaSharesTest, TellsOfANewShare) {
  Observe();
  Publish("new", "path=/srv");
  AwaitNotice();
  EXPECT_EQ(Names(), "new");
}

}  // namespace
