#include <sys/xattr.h>
#include <unistd.h>

#include <atomic>
#include <thread>

#include "fsaccess/items/ItemTest.h"
#include "fsaccess/items/XattrNames.h"
#include "tests/MountedVolume.h"
#include "tests/SampleAccessList.h"

namespace {

class URLInfoCopyTest : public ItemTest {
 protected:
  int32_t Copy(const std::string& from, const TString& to, const std::string& folder = "") {
    return Item(from)->CopyUsingCopyFile(false, Item(folder), to, 0, fOut);
  }
  Ptr fOut = Unbound();
};

TEST_F(URLInfoCopyTest, ACopyKeepsEverything) {
  const std::string name = "not \xFF UTF-8", copy = "folder/" + name;
  File(name, "start");
  std::filesystem::resize_file(Path(name), 8 << 20);
  std::ofstream(Path(name), std::ios::app) << "end";
  SetAttribute(name, "colour", "blue");
  const TRef<QkFileSecurityRef> security = Mode(0460);
  security->accessList = ListWithGroupRights(4);
  ASSERT_EQ(Item(name)->SetPermissions(security.get()), 0);
  ASSERT_EQ(Files::SetTimes(Path(name), {}, {1'000'000'000, 123'456'789}), kNoError);

  Folder("folder");
  ASSERT_EQ(Copy(name, Item(name)->Name(), "folder"), 0);
  EXPECT_EQ(fOut->Path(), Text(Path(copy)));
  EXPECT_TRUE(Read(copy) == Read(name));
  EXPECT_LT(StatusOf(copy).allocatedSize, 1u << 20);
  EXPECT_EQ(StatusOf(copy).modified, StatusOf(name).modified);
  EXPECT_TRUE(QkEqual(fOut->CopySecurity().get(), Item(name)->CopySecurity().get()));
  EXPECT_TRUE(fOut->CopySecurity()->accessList);
  EXPECT_EQ(Attribute(copy, "colour"), "blue");
}

TEST_F(URLInfoCopyTest, WhatWasJustWrittenIntoAHoleIsNoHole) {
  constexpr size_t kMarks = 200, kDistance = 16 * 1024;
  std::filesystem::resize_file(Write("a"), kMarks * kDistance);
  std::atomic<size_t> written = 0;
  const std::jthread writer([&] {
    std::fstream file(Path("a"));
    for (; written < kMarks; ++written) {
      file.seekp(static_cast<std::streamoff>(written * kDistance)).put('x').flush();
      std::this_thread::yield();
    }
  });
  for (size_t before = 0; before < kMarks; std::filesystem::remove(Path("copy"))) {
    before = written;
    ASSERT_EQ(Copy("a", "copy"), 0);
    const std::string copy = Read("copy");
    ASSERT_EQ(copy.size(), kMarks * kDistance);
    for (size_t i = 0; i < before; ++i) ASSERT_EQ(copy[i * kDistance], 'x') << i;
  }
}

TEST_F(URLInfoCopyTest, ACopyReplacesNothingAndStaysInItsFolder) {
  File("a", "a");
  File("taken", "taken");
  MakeLink("link", "elsewhere");
  EXPECT_EQ(Copy("a", "taken"), -48);
  EXPECT_EQ(Copy("a", "link"), -48);
  for (const TString& name : NamesThatAreNone()) EXPECT_EQ(Copy("a", name), -8060);
  EXPECT_EQ(Copy("a", "abc", FolderOfLength(1020)), -1410);
  SetMode("a", 0);
  EXPECT_EQ(Copy("a", "b"), -5000);
  EXPECT_EQ(fOut, nullptr);
  EXPECT_EQ(Read("taken"), "taken");
  EXPECT_FALSE(Has("elsewhere") || Has("b"));
}

TEST_F(URLInfoCopyTest, OnlyTheCopyOfOnesOwnProgramRunsAsItsOwner) {
  File("own");
  SetMode("own", 04755);
  ASSERT_EQ(Copy("own", "first"), 0);
  EXPECT_EQ(ModeOf("first"), 04755u);
  if (Item("/usr/bin/passwd")->GetMode() != 04755) GTEST_SKIP() << "no such program of root's";
  ASSERT_EQ(Copy("/usr/bin/passwd", "second"), 0);
  EXPECT_EQ(ModeOf("second"), 0755u);
}

TEST_F(URLInfoCopyTest, OnlyAnOrdinaryCopyInheritsTheAccessListOfItsFolder) {
  const PosixAccessList list = ListWithGroupRights(4);
  ASSERT_EQ(setxattr(MakeFolder("shared").c_str(), "system.posix_acl_default", list.data(),
                     list.size(), 0),
            0);
  ASSERT_EQ(File("a")->CopyUsingCopyFile(false, Item("shared"), "exact", kCopyKeepsExactPermissions,
                                         fOut),
            0);
  EXPECT_TRUE(QkEqual(fOut->CopySecurity().get(), Item("a")->CopySecurity().get()));
  ASSERT_EQ(Copy("a", "ordinary", "shared"), 0);
  EXPECT_TRUE(fOut->CopySecurity()->accessList);
}

TEST_F(URLInfoCopyTest, ALinkKeepsItsWholeTarget) {
  const std::string target = std::string(4000, 't') + "\xFF";
  MakeLink("link", target);
  ASSERT_EQ(Item("link")->CopySymlinkFile(Item(), "copy", 0, fOut), 0);
  EXPECT_EQ(std::filesystem::read_symlink(Path("copy")), target);
  EXPECT_EQ(Item("link")->CopySymlinkFile(Item(), "..", 0, fOut), -8060);
  EXPECT_EQ(fOut, nullptr);
  fOut = Unbound();
  EXPECT_EQ(File("a")->CopySymlinkFile(Item(), "b", 0, fOut), -8072);
}

TEST_F(URLInfoCopyTest, ExtentsCoverTheFileWithDataAndHoles) {
  EXPECT_TRUE(File("empty")->GetExtentsList().empty());
  const Ptr file = File("a", "data");
  std::filesystem::resize_file(Path("a"), 1 << 20);
  const std::vector<TExtent> extents = file->GetExtentsList();
  ASSERT_EQ(extents.size(), 2u);
  EXPECT_EQ(extents[1], (TExtent{extents[0].length, ~uint64_t{0}, (1 << 20) - extents[0].length}));

  ASSERT_EQ(file->Open(OpenFlags::Write, Symlinks::RefuseLast, nullptr, false, false, true), 0);
  file->SetDataForkEmpty();
  EXPECT_EQ(Read("a"), "");
}

TEST_F(URLInfoCopyTest, PreservedExtentsAreNotBelievedWhenTheyOverflow) {
  const auto preserve = [&](std::vector<TExtent> extents) {
    const auto* const bytes = reinterpret_cast<const char*>(extents.data());
    SetAttribute("a", PreservedCloneExtentsXattrName(),
                 std::string(bytes, extents.size() * sizeof(TExtent)) + "..");
    return Item("a")->GetPreservedCloneExtentsList();
  };
  const std::vector<TExtent> good = {{0, 4096, 10}, {10, ~uint64_t{0}, 20}};
  File("a");
  EXPECT_TRUE(preserve(good).empty());
  SetAttribute("a", PreservedCloneFamilyXattrName(), "family");
  EXPECT_EQ(preserve(good), good);
  EXPECT_TRUE(preserve({good[0], {~uint64_t{0} - 5, 0, 10}}).empty());
}

using URLInfoCopyAsRoot = URLInfoCopyTest;

TEST_F(URLInfoCopyAsRoot, NobodysProgramBecomesRoots) {
  if (geteuid() != 0) GTEST_SKIP() << "needs root";
  File("program");
  ASSERT_EQ(chown(Path("program").c_str(), 1, 1), 0);
  SetMode("program", 06755);
  ASSERT_EQ(Copy("program", "copy"), 0);
  EXPECT_EQ(StatusOf("copy").owner, 1u);
  EXPECT_EQ(StatusOf("copy").group, StatusOf("").group);
  EXPECT_EQ(ModeOf("copy"), 0755u);
}

TEST_F(URLInfoCopyAsRoot, AFailedCopyLeavesNothing) {
  const MountedVolume small("size=64k"), plain(MountedVolume::WithoutAttributes{});
  if (!small.IsMounted() || !plain.IsMounted()) GTEST_SKIP() << "may not mount";
  File("a", std::string(1 << 20, 'x'));
  SetAttribute("a", "colour", "blue");
  EXPECT_EQ(Copy("a", "a", small.Path()), -34);
  EXPECT_NE(Item("a")->CopyUsingCopyFile(true, Item(plain.Path()), "a", 0, fOut), 0);
  EXPECT_TRUE(std::filesystem::is_empty(small.Path()) && std::filesystem::is_empty(plain.Path()));

  EXPECT_EQ(Copy("a", "a", plain.Path()), 0);
  SetAttribute("a", Files::kResourceForkName, "an icon");
  EXPECT_EQ(Copy("a", "forked", plain.Path()), -1426);
  EXPECT_FALSE(std::filesystem::exists(plain.Path("forked")));
}

}  // namespace
