/*
 * These tests make aliases and symlinks on the disk, then ask their records what they lead to,
 * follow them and give them new targets. The helpers of the fixture wrap the calls, and the two
 * flags and two strings it holds take the answers of GetAliasInfoFrom. Several tests go behind a
 * record's back by renaming, rewriting or swapping items, since a record must cope with a disk
 * that has changed. Others make chosen system calls fail, and are skipped where no calls can be
 * intercepted.
 */
#include <cerrno>

#include "fsinfo/WayfenUpdate.h"
#include "fsinfo/changes/ChangeTest.h"
#include "platform/items/AliasFile.h"
#include "platform/network/BrowserNode.h"
#include "tests/FakeSources.h"
#include "tests/InterceptedCalls.h"

namespace {

class AliasTest : public ChangeTest {
 protected:
  // SetAlias on a folder's record with a name makes a new alias file in that folder. On an alias's
  // own record and with a null name, as in later tests, it gives that alias another target.
  TFSInfo::Ptr Alias(const std::string& name, const TFSInfo::Ptr& target) const {
    const TString text = Text(name);
    TFSInfo::Ptr alias;
    EXPECT_EQ(Record()->SetAlias(target.get(), &text, nullptr, alias), kStatusOK) << name;
    return alias;
  }
  // The target's name, or "none" with the expected failure.
  static TString Follow(const TFSInfo::Ptr& alias, NodeRequestOptions options = kNoOptions,
                        int32_t expected = kStatusOK) {
    // It starts as null, so "none" also shows that a failed call handed out no record.
    TFSInfo::Ptr target;
    EXPECT_EQ(alias->FollowAlias(options, target), expected);
    return target ? target->Name() : "none";
  }
  // The answers land in the fixture's fields, so each call may overwrite those of the one before.
  // Check them before the next call.
  int32_t ReadInfo(const TFSInfo::Ptr& alias) {
    return alias->GetAliasInfoFrom(fIsVolume, fIsContainer, &fPath, &fName);
  }

  bool fIsVolume = false;
  bool fIsContainer = false;
  TString fPath;
  TString fName;
};

TEST_F(AliasTest, AnAliasFileTellsOfItsTarget) {
  const TFSInfo::Ptr alias = Alias("alias", FolderRecord("Disc.ybbf"));
  // With the target gone, the name, path and flags below can only come from what the alias
  // recorded. Reading them still succeeds, while following ends with kStatusNoTarget.
  std::filesystem::remove(At("Disc.ybbf"));
  ASSERT_EQ(ReadInfo(alias), kStatusOK);
  EXPECT_TRUE(fIsContainer && !fIsVolume);
  EXPECT_EQ(fPath, Text(At("Disc.ybbf")));
  EXPECT_EQ(fName, "Disc.ybbf");
  EXPECT_TRUE(alias->Has(RecordFlag::kTargetIsContainer));
  EXPECT_TRUE(alias->Has(RecordFlag::kTargetIsBurnFolder));
  EXPECT_EQ(Follow(alias, kNoOptions, kStatusNoTarget), "none");

  ASSERT_EQ(ReadInfo(Alias("root", Record("/"))), kStatusOK);
  EXPECT_TRUE(fIsVolume);
  // The two calls refuse a plain file with different codes: kStatusNotAlias when asked for its
  // information, kStatusNoItem when followed.
  EXPECT_EQ(ReadInfo(FileRecord("plain")), kStatusNotAlias);
  EXPECT_EQ(Follow(Record("plain"), kNoOptions, kStatusNoItem), "none");
}

TEST_F(AliasTest, ASymlinkTellsItsTextAsSeenFromItsFolder) {
  // The text is joined to the link's folder as it stands: ".." is not resolved and the last slash
  // stays in the path, but the name is "b\xFF" without the slash. The byte 0xFF never occurs in
  // UTF-8, so this also covers names that are not valid text.
  ASSERT_EQ(ReadInfo(LinkRecord("relative", "../b\xFF/")), kStatusOK);
  EXPECT_EQ(fPath, Text(At("../b\xFF/")));
  EXPECT_EQ(fName, Text("b\xFF"));
  // An absolute text is taken as the path, with no folder put before it. The test makes no such
  // item, and still expects the answer to be a container and not a volume.
  ASSERT_EQ(ReadInfo(LinkRecord("absolute", "/no/where")), kStatusOK);
  EXPECT_EQ(fPath, "/no/where");
  EXPECT_TRUE(fIsContainer && !fIsVolume);
}

TEST_F(AliasTest, FollowingASymlinkSettlesWhatItLeadsTo) {
  File("folder/file");
  // The last row is a link to itself, which must end like a dangling one instead of going round
  // for ever.
  const struct {
    const char* text;
    const char* target;
    int32_t status;
  } cases[] = {{"folder", "folder", kStatusOK},
               {"folder/file", "file", kStatusOK},
               {"dangling", "none", kStatusNoPath},
               {"link", "none", kStatusNoPath}};
  for (const auto& [text, target, status] : cases) {
    const TFSInfo::Ptr link = LinkRecord("link", text);
    EXPECT_EQ(Follow(link, kNoOptions, status), target);
    // Following settles the flags as well: the container flag is set for the "folder" row alone,
    // and kTargetUnknown is clear even after a failure.
    EXPECT_EQ(link->Has(RecordFlag::kTargetIsContainer), TString(target) == "folder") << text;
    EXPECT_FALSE(link->Has(RecordFlag::kTargetUnknown));
    // The next row makes its link under the same name.
    std::filesystem::remove(At("link"));
  }
}

TEST_F(AliasTest, ASymlinkThroughADatalessFolderIsLeftToTheProviders) {
  // The root exists, so without the forced error the link would lead somewhere, and
  // kStatusDataless can only stem from EDEADLK.
  const TFSInfo::Ptr link = LinkRecord("link", "/");
  // The text of a link can be read through either call, so both must fail. Not every architecture
  // has SYS_readlink, hence the condition.
  if (!InterceptCalls(
          {SYS_readlinkat,
#ifdef SYS_readlink
           SYS_readlink
#endif
          },
          [] { return EDEADLK; }, [&] { Follow(link, kNoOptions, kStatusDataless); }))
    GTEST_SKIP() << "no calls can be intercepted";
}

TEST_F(AliasTest, FollowsTenAliasesInARowOnRequest) {
  TFSInfo::Ptr alias = FileRecord("file");
  // Alias "1" leads to the file and each later one to the alias before it, so the variable ends up
  // as "10". One step from there gives "9", and ten steps give the file. Alias "11" would need
  // eleven steps and is refused.
  for (int i = 1; i <= 10; ++i) alias = Alias(std::to_string(i), alias);
  EXPECT_EQ(Follow(alias), "9");
  EXPECT_EQ(Follow(alias, kFollowDeeply | kLocalVolumesOnly), "file");
  EXPECT_EQ(Follow(Alias("11", alias), kFollowDeeply, kStatusNoTarget), "none");
  // Following deeply goes on through a symlink too.
  EXPECT_EQ(Follow(Alias("to link", LinkRecord("link", "file")), kFollowDeeply), "file");
}

TEST_F(AliasTest, AStaleAliasIsRepairedAndItsRecordStaysAsItWas) {
  Alias("alias", FileRecord("old"));
  const TFSInfo::Ptr alias = Listed("alias");
  // The size is taken before the alias is followed, because following is what repairs it. The
  // record must still tell this size afterwards, although the name read from the alias is the new
  // one.
  const int64_t size = alias->GetDataLogicalSize();
  std::filesystem::rename(At("old"), At("renamed"));
  EXPECT_EQ(Follow(alias), "renamed");
  ASSERT_EQ(ReadInfo(alias), kStatusOK);
  EXPECT_EQ(fName, "renamed");
  EXPECT_EQ(alias->GetDataLogicalSize(), size);
}

TEST_F(AliasTest, ServersAreNeverConnected) {
  const TFSInfo::Ptr alias = Alias("alias", FileRecord("file"));
  // An alias file holds its bookmark as a property list, so the test can edit single values and
  // write the list back over the alias.
  const TRef<ZvMutableDictionary*> bookmark = static_cast<ZvMutableDictionary*>(
      QkPropertyListReadDictionary(alias->QkURL().get())->mutableCopy().get());
  // The target is now marked as being on a volume that is not local. It is still found on this
  // disk, unless the caller allows local volumes only.
  bookmark->setObject(kQkBooleanFalse, kQkURLVolumeIsLocalKey);
  WriteList("alias", bookmark);
  EXPECT_EQ(Follow(alias), "file");
  EXPECT_EQ(Follow(alias, kLocalVolumesOnly, kStatusNoTarget), "none");

  // With a server's URL in the bookmark nothing is connected in either case: the answer is
  // kStatusCancelled when the user may not be asked, and kStatusNotSupported when he may.
  bookmark->setObject("smb://server/share"_qk, _kQkURLBookmarkURLStringKey);
  WriteList("alias", bookmark);
  EXPECT_EQ(Follow(alias, kNoOptions, kStatusCancelled), "none");
  EXPECT_EQ(Follow(alias, kMayInteract, kStatusNotSupported), "none");

  bookmark->setObject("HqNode://unknown"_qk, _kQkURLBookmarkURLStringKey);
  WriteList("alias", bookmark);
  EXPECT_EQ(Follow(alias, kNoOptions, kStatusNoTarget), "none");
}

TEST_F(AliasTest, ADamagedAliasLeadsToItsTargetOrNowhere) {
  const TFSInfo::Ptr alias = Alias("alias", FileRecord("file"));
  const std::string whole = Read("alias");
  // Each round tries two kinds of damage at position i: the file cut to its first i bytes, from
  // empty to one byte short, and the whole file with all bits of that one byte flipped.
  for (size_t i = 0; i < whole.size(); ++i) {
    Write("alias", whole.substr(0, i));
    EXPECT_EQ(ReadInfo(alias), kStatusNoTarget);
    EXPECT_EQ(Follow(alias, kNoOptions, kStatusNoTarget), "none");

    std::string damaged = whole;
    damaged[i] = static_cast<char>(~damaged[i]);
    Write("alias", damaged);
    // A flipped byte may be one that reading does not depend on, so success is allowed here,
    // unlike for a file that is cut short.
    EXPECT_THAT(ReadInfo(alias), testing::AnyOf(kStatusOK, kStatusNoTarget));
    // Follow() needs to know the status beforehand, which is open here. What must hold is that a
    // target is given exactly when the status is kStatusOK.
    TFSInfo::Ptr target;
    const int32_t status = alias->FollowAlias(kNoOptions, target);
    EXPECT_EQ(status == kStatusOK, target != nullptr) << i;
  }
}

TEST_F(AliasTest, AnAliasGetsAnotherTargetAndKeepsItsLabel) {
  const TFSInfo::Ptr alias = Alias("alias", FileRecord("a"));
  // The label is set before the new target, so that a rewrite that lost the flags would show.
  ASSERT_EQ(UpdateWayfenFlags(*alias, kWayfenLabelMask, 4), kStatusOK);
  ASSERT_EQ(alias->SetAlias(FileRecord("b").get(), nullptr, nullptr, fOut), kStatusOK);
  EXPECT_EQ(Follow(fOut), "b");
  EXPECT_EQ(fOut->GetWayfenFlags() & kWayfenLabelMask, 4);
}

TEST_F(AliasTest, NothingElseIsOverwrittenWithAnAlias) {
  const TFSInfo::Ptr file = FileRecord("file", "text"), target = FolderRecord("target");
  const TString name = "file";
  // A record of a plain file refuses an alias with or without a name. Only the folder's record
  // gets as far as finding that the name is taken, which gives kStatusExists.
  EXPECT_EQ(file->SetAlias(target.get(), &name, nullptr, fOut), kStatusNoValue);
  EXPECT_EQ(file->SetAlias(target.get(), nullptr, nullptr, fOut), kStatusNoValue);
  EXPECT_EQ(Record()->SetAlias(nullptr, &name, nullptr, fOut), kStatusNoValue);
  EXPECT_EQ(Record()->SetAlias(target.get(), &name, nullptr, fOut), kStatusExists);
  EXPECT_NE(LinkRecord("link", "file")->SetAlias(target.get(), nullptr, nullptr, fOut), kStatusOK);
  EXPECT_EQ(Read("file"), "text");

  const TFSInfo::Ptr alias = Alias("alias", file);
  // The alias moves away and another file takes its name, so the record now leads to an item that
  // is no alias. SetAlias must notice this and not write there.
  std::filesystem::rename(At("alias"), At("old"));
  File("alias");
  EXPECT_EQ(alias->SetAlias(target.get(), nullptr, nullptr, fOut), kStatusNoPath);
  // The joined text shows that the new file is still empty and that the old target kept its
  // contents.
  EXPECT_EQ(Read("alias") + Read("file"), "text");
}

TEST_F(AliasTest, AFolderThatBecomesASymlinkMeanwhileLeadsToNoOtherFile) {
  const TFSInfo::Ptr target = FileRecord("target");
  File("elsewhere/alias");
  const TString name = "alias";
  TFSInfo::Ptr alias;
  ASSERT_EQ(FolderRecord("folder")->SetAlias(target.get(), &name, nullptr, alias), kStatusOK);
  // Each round swaps the folder for a symlink at a later statx call: at the first, then the second
  // and so on. This tries every gap between the checks that SetAlias makes through this call.
  for (int moment = 1;; ++moment) {
    int calls = 0;
    const auto swap = [&] {
      if (++calls == moment) {
        std::filesystem::rename(At("folder"), At("old"));
        MakeLink("folder", "elsewhere");
      }
      // The intercepted call itself goes ahead, and so sees the folder after the swap.
      return kLetCallPass;
    };
    if (!InterceptCalls({SYS_statx}, swap,
                        [&] { alias->SetAlias(target.get(), nullptr, nullptr, fOut); }))
      GTEST_SKIP() << "no calls can be intercepted";
    // Fewer calls than the wanted moment mean that no swap took place in this round, and that all
    // earlier moments have been tried. The folder is then still the real one, so nothing needs to
    // be put back.
    if (calls < moment) break;
    ASSERT_EQ(Read("elsewhere/alias"), "") << moment;
    // The symlink has to go before the real folder can have its name back for the next round.
    std::filesystem::remove(At("folder"));
    std::filesystem::rename(At("old"), At("folder"));
  }
}

TEST_F(AliasTest, AWriteThatFailsLeavesTheOldTargetAndNoNewFile) {
  const TFSInfo::Ptr alias = Alias("alias", FileRecord("a")), target = FileRecord("b");
  const TString name = "new";
  // Both ways of writing are tried with a full disk: a new target for an existing alias, and a new
  // alias file. The first must keep its old target and the second must leave no file behind.
  if (!InterceptCalls(
          {SYS_pwrite64}, [] { return ENOSPC; },
          [&] {
            EXPECT_EQ(alias->SetAlias(target.get(), nullptr, nullptr, fOut), kStatusDiskFull);
            EXPECT_EQ(Record()->SetAlias(target.get(), &name, nullptr, fOut), kStatusDiskFull);
          }))
    GTEST_SKIP() << "no calls can be intercepted";
  EXPECT_EQ(Follow(alias), "a");
  EXPECT_FALSE(Has("new") || fOut);
}

TEST_F(AliasTest, TheAliasOfAServerKeepsItsURL) {
  const TRef<HqNodeRef> node = HqBrowserNode::make(
      {.displayName = "Server"_qk, .url = ZvURL::withString("nwnode://a"_qk), .isServer = true});
  const TFSInfo::Ptr alias =
      Alias("alias", std::make_shared<TFSInfo>(FSInfoVirtualType::NetworkNearby, node.get()));
  ASSERT_TRUE(alias && alias->IsAlias());
  EXPECT_EQ(alias->GetType(), uint32_t{"alis"_4cc});
  EXPECT_EQ(alias->GetCreator(), uint32_t{"HLVX"_4cc});
  EXPECT_TRUE(alias->HasCustomIcon());
  EXPECT_NE(Resource(*alias, "icns"_4cc, -16455), "none");
  // The URL has to stand in the file as readable text, not just survive in the record.
  EXPECT_THAT(Read("alias"), testing::HasSubstr("nwnode://a"));
  EXPECT_EQ(Follow(alias, kMayInteract, kStatusNoTarget), "none");
}

TEST_F(AliasTest, ADatalessAliasIsFetchedBeforeItIsRead) {
  WithSources(SourceMode::Providers, [&](FakeSources& sources) {
    Alias("alias", FileRecord("file"));
    // The contents are kept before the file is emptied, so that the materializer can deliver them
    // later.
    const std::string contents = Read("alias");
    MakeDataless(Write("alias", ""));
    // This materializer takes longer than the caller waits, so following gives up with
    // kStatusNoTarget although the user may be asked.
    sources.providers->materializer.Set(OutlastTheLimit);
    EXPECT_EQ(Follow(Record("alias"), kMayInteract, kStatusNoTarget), "none");

    // The reply comes last, since the waiting side may read the file as soon as it arrives. By
    // then the contents must be back and the dataless mark gone.
    sources.providers->materializer.Set([&](tamsket::Path path, bool, auto reply) {
      Write("alias", contents);
      removexattr(path.c_str(), tamsket::kDatalessAttribute);
      reply(tamsket::Done());
      return tamsket::Token();
    });
    EXPECT_EQ(Follow(Record("alias")), "file");
    std::filesystem::remove_all(Path());  // this process ends without destroying the fixture
  });
}

}  // namespace
