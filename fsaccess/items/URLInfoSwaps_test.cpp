// Somebody swaps a folder for a symlink while records of what is in it are in use.
#include <unistd.h>

#include <functional>

#include "fsaccess/items/ItemTest.h"
#include "fsaccess/walking/DeepURLIterator.h"
#include "fsaccess/walking/RecursiveIterator.h"
#include "platform/volumes/Mounts.h"
#include "tamsket/Status.h"
#include "tests/MountedVolume.h"

namespace {

namespace fs = std::filesystem;

// Builds two trees of the same shape, takes records of items in one, then puts a symlink to the
// other in place of a folder. An operation that trusted the path alone would land in "outside",
// where its effects are looked for.
class URLInfoSwapsTest : public ItemTest {
 protected:
  // "home/tree" is worked on. "outside" looks like "home", and must not be read or changed.
  void MakeTreesIn(const std::string& base) {
    fBase = base;
    for (const std::string top : {"home", "outside"}) {
      // The same names exist on both sides, so a path that is led astray still finds something
      // there, and 0600 is the mode that must survive.
      File(In(top + "/tree/d/sub/file"), top);
      SetMode(In(top + "/tree/d/sub/file"), 0600);
      fs::create_symlink(top, In(top + "/tree/d/sub/link"));
    }
  }
  std::string In(const std::string& name) const { return fBase + "/" + name; }

  // The name is that of a folder below "home", or empty for "home" itself.
  void Swap(const std::string& name) const {
    // The real folder lives on under "aside", so records of its contents describe things that
    // still exist. For "/tree/d", home/tree/d moves away and becomes a link to outside/tree/d.
    fs::rename(In("home" + name), In("aside"));
    fs::create_symlink(In("outside" + name), In("home" + name));
  }
  void SwapBack(const std::string& name) const {
    // This removes the link and not what it points to. It has to come first, because a folder
    // cannot be renamed onto a symlink.
    fs::remove(In("home" + name));
    fs::rename(In("aside"), In("home" + name));
  }

  // Takes the record from a deep walk that starts at home/tree, rather than building it from a
  // path, so the record belongs to that tree. If the name is not met, the loop ends with the
  // walk's first nonzero status.
  Ptr Listed(const TString& name) const {
    TDeepQkURLIterator walk(*Item(In("home/tree")), {});
    TDeepQkURLIterator::Step step;
    const Ptr item = Unbound();
    while (walk.Next(item, step) == 0 && item->Name() != name) {
    }
    return item;
  }

  // Runs each operation while the swap is in place and expects "not found" from it, then checks
  // that nothing outside was added, removed or changed, and that the old records work again after
  // the swap is undone. A caller must have made the trees first.
  void ExpectNothingIsLedAstray(const std::string& swapped) {
    SCOPED_TRACE("swapped: home" + swapped);
    // The records must be taken before the swap, since they are what has to remember the real
    // folders.
    const Ptr sub = Listed("sub"), file = Listed("file"), link = Listed("link");
    const Ptr ownFile = File("own"), to = Folder("to");
    const TRef<QkFileSecurityRef> open = Mode(0777);
    // The mode 0777 differs from the 0600 of the file outside, so a change that went astray would
    // show.
    const auto values = ZvDictionary::with({{kQkURLFileSecurityKey, open->copy()}});
    // Writing makes the URL forget its item.
    ASSERT_EQ(file->SetResourceProperties(ZvDictionary::with({}).get()), 0);
    Swap(swapped);

    // Makes a record from its parent and a name. It is called inside the operations, so this
    // happens after the swap, and for "h" nothing is fetched because no such file exists yet.
    const auto child = [&](const TString& name, bool fetch) {
      const Ptr item = Unbound();
      item->Initialize(sub.get(), name, fetch);
      return item;
    };
    // The swapped folder lies above the name that is opened, so refusing a symlink in the last
    // place would not be enough to stop these calls.
    const auto openAs = [](const Ptr& item, OpenFlags flags) {
      return item->Open(flags, Symlinks::RefuseLast, nullptr, false, false, false);
    };
    Ptr out;
    const std::pair<const char*, std::function<int32_t()>> operations[] = {
        {"list", [&] { return TQkURLIterator(*sub, nullptr, false).Next(out); }},
        {"walk", [&] { return TFSRecursiveIterator(*sub, nullptr, false).Next(out); }},
        {"file", [&] { return sub->CreateFile("f", nullptr, open.get(), false, out); }},
        {"folder", [&] { return sub->CreateDirectory("g", nullptr, open.get(), false, out); }},
        {"move from", [&] { return file->MoveAndRenameTo(to, nullptr, out); }},
        {"move to", [&] { return ownFile->MoveAndRenameTo(sub, nullptr, out); }},
        {"delete", [&] { return link->Delete(false, true); }},
        {"delete deep", [&] { return sub->DeleteDeep(false, true); }},
        {"read", [&] { return openAs(file, OpenFlags::Read); }},
        {"write by name", [&] { return openAs(child("file", true), OpenFlags::Write); }},
        {"create by name", [&] { return openAs(child("h", false), OpenFlags::Create); }},
        {"permissions", [&] { return file->SetPermissions(open.get()); }},
        {"values", [&] { return file->SetResourceProperties(values.get()); }},
    };
    for (const auto& [name, operation] : operations) {
      // A fresh record for each operation keeps the result of one from reaching the next.
      out = Unbound();
      EXPECT_EQ(operation(), kStatusNotFound) << name;
    }
    EXPECT_TRUE(fs::is_empty(Path("to")));
    // The two entries are "file" and "link". A different count would mean that something was
    // created, moved or deleted there.
    EXPECT_EQ(std::distance(fs::directory_iterator(In("outside/tree/d/sub")), {}), 2);
    EXPECT_EQ(ModeOf(In("outside/tree/d/sub/file")), 0600u);

    SwapBack(swapped);
    // The refusal was not permanent: with the real folder back, the same record can be used. The
    // new file is removed so that a later round can create "f" again.
    EXPECT_EQ(sub->CreateFile("f", nullptr, open.get(), false, out), 0);
    fs::remove(In("home/tree/d/sub/f"));
  }

  // The folder that holds "home" and "outside". The overlay test points it at the mounted overlay
  // after the trees are made, so that In, Swap and SwapBack work through the overlay.
  std::string fBase;
};

TEST_F(URLInfoSwapsTest, NoOperationFollowsASymlinkInsideAtOrAboveTheRootOfItsTree) {
  MakeTreesIn(Path());
  for (const char* swapped : {"/tree/d", "/tree"}) ExpectNothingIsLedAstray(swapped);
  // "home" lies above the root of the walk, and a swap there is only tested where the mount keeps
  // identities.
  if (MountTable::current()->mountOf(StatusOf(""))->keepsIdentities()) ExpectNothingIsLedAstray("");
}

TEST_F(URLInfoSwapsTest, AWalkDoesNotEnterAFolderThroughASymlink) {
  MakeTreesIn(Path());
  TDeepQkURLIterator walk(*Item("home/tree"), {});
  TDeepQkURLIterator::Step step;
  const Ptr item = Unbound();
  while (item->Name() != "sub") ASSERT_EQ(walk.Next(item, step), 0);
  // The walk has returned "sub" but not yet gone into it, so its next step has to pass through the
  // swapped folder. It reports that once and then ends, instead of listing what is outside.
  Swap("/tree/d");
  EXPECT_EQ(walk.Next(item, step), kStatusNotFound);
  EXPECT_EQ(walk.Next(item, step), kStatusEndOfWalk);
}

TEST_F(URLInfoSwapsTest, AFolderThatWasMadeStaysTheOneToFill) {
  MakeTreesIn(Path());
  // Gives the swapped path a real folder to lead to. Without it, creating the file would fail for
  // the plain reason that nothing is there.
  Folder("outside/tree/d/new");
  Ptr made, out;
  ASSERT_EQ(Listed("d")->CreateLockDirectory(Folder("new"), nullptr, Mode(0700).get(), false, made,
                                             false, false),
            0);
  Swap("/tree/d");
  EXPECT_EQ(made->CreateFile("a", nullptr, Mode(0600).get(), false, out), kStatusNotFound);
  EXPECT_FALSE(Has("outside/tree/d/new/a"));
}

TEST_F(URLInfoSwapsTest, AFileThatHasTakenAnothersNameIsNotReadInItsPlace) {
  if (!MountTable::current()->mountOf(StatusOf(""))->keepsIdentities()) GTEST_SKIP();
  const Ptr file = File("file");
  // The rename replaces the file, so the path is valid and no symlink is involved. Only the
  // identity of the file tells the two apart.
  fs::rename(Write("secret"), Path("file"));
  EXPECT_EQ(file->Open(OpenFlags::Read, Symlinks::RefuseLast, nullptr, false, false, false),
            kStatusNotFound);
}

TEST_F(URLInfoSwapsTest, SymlinksThatTheCallerNamedAreFollowed) {
  Folder("real/folder");
  MakeLink("link", "real");
  // The link stands last, then above the last name, then before a closing "/.". Links that were
  // part of the path from the start are the caller's choice, unlike those that turn up later.
  for (const char* name : {"link", "link/folder", "link/folder/."}) {
    Ptr folder, file;
    ASSERT_EQ(Item(name)->CreateDirectory("new", nullptr, Mode(0700).get(), false, folder), 0);
    ASSERT_EQ(folder->CreateFile("a", nullptr, Mode(0600).get(), false, file), 0);
    EXPECT_EQ(file->SetPermissions(Mode(0640).get()), 0);
    // Two removals, the folder and its file, prove that both were made where the link leads.
    // Clearing them also matters because the last two names mean the same folder.
    EXPECT_EQ(fs::remove_all(Path(name) + "/new"), 2u);
  }
}

using URLInfoSwapsAsRoot = URLInfoSwapsTest;

// The first change copies an item and its folders to the upper layer, with new birth times.
TEST_F(URLInfoSwapsAsRoot, AnOverlayIsGuardedThoughItsIdentifiersChange) {
  const MountedVolume layers;
  if (!layers.IsMounted()) GTEST_SKIP() << "may not mount";
  MakeTreesIn(layers.Path("lower"));
  // An overlay refuses to rename a folder from its lower layer unless redirect_dir is on, and Swap
  // needs that rename. This line reads fBase as the lower layer, so it must stay ahead of the
  // reassignment below.
  std::string options = "redirect_dir=on,lowerdir=" + fBase;
  for (const std::string layer : {"upper", "work"}) {
    Folder(layers.Path(layer));
    options += "," + layer + "dir=" + layers.Path(layer);
  }
  fBase = MakeFolder("overlay");
  if (mount("overlay", fBase.c_str(), "overlay", 0, options.c_str()) != 0)
    GTEST_SKIP() << "no overlays";
  for (const char* swapped : {"/tree/d", "/tree"}) ExpectNothingIsLedAstray(swapped);
  // A detached unmount succeeds even while records or open files still hold on to the volume.
  umount2(fBase.c_str(), MNT_DETACH);
}

TEST_F(URLInfoSwapsAsRoot, AVolumeThatIsMountedOnAFolderIsListedInItsPlace) {
  // The record is taken before the mount, so it describes the covered folder, while its path then
  // leads to the root of another volume. Unlike a symlink, a mount is accepted.
  const Ptr folder = Folder("folder"), item = Unbound();
  if (mount("memory", Path("folder").c_str(), "tmpfs", 0, "") != 0) GTEST_SKIP() << "may not mount";
  File("folder/file");
  EXPECT_EQ(TQkURLIterator(*folder, nullptr, false).Next(item), 0);
  umount2(Path("folder").c_str(), MNT_DETACH);
}

}  // namespace
