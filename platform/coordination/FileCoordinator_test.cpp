/*
 * Checks the coordinator against real files in a temporary folder, with fake sources in place of a
 * provider and the cloud drive. Dataless files and placeholders play the absent contents. Each
 * test sets how a source replies, and most then read through Read, which turns the outcome into
 * one string. What the sources were asked for is collected in fAsked, in order.
 */
#include "platform/coordination/FileCoordinator.h"

#include <gmock/gmock.h>

#include <future>
#include <thread>

#include "platform/items/ResourceValues.h"
#include "platform/objects/ErrorNumbers.h"
#include "tests/FakeSources.h"
#include "tests/PlaceholderFile.h"
#include "tests/TemporaryFolder.h"

namespace {

using tamsket::Done;
using tamsket::Failure;
using tamsket::Reply;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr unsigned long kPlain = ZvFileCoordinatorReadingWithoutChanges;
constexpr unsigned long kDeep = kPlain | ZvFileCoordinatorReadingDeep;

class FileCoordinator : public testing::Test, protected TemporaryFolder {
 protected:
  void In(SourceMode mode, const std::function<void(FakeSources&)>& steps) {
    WithSources(mode, [&](FakeSources& sources) {
      steps(sources);
      // The folder goes as the last step inside WithSources, while the fake sources are still
      // there.
      std::filesystem::remove_all(Path());
    });
  }
  // A new URL each time, so it brings no values from an earlier look at the disk. The deep tests
  // use it for folders too, although it says that the item is no directory.
  TRef<ZvURL*> URL(const std::string& name) const {
    return ZvURL::fileURL(ZvString::withFileName(Path(name)).get(), /*isDirectory=*/false);
  }
  static std::string Failed(ErrorNumber number) {
    return ZvError::with(kQkErrorDomainPOSIX, number)->description();
  }

  // The name that the accessor got, or the error; never both.
  std::string Read(const std::string& name, unsigned long options = kPlain) {
    // The accessor appends instead of assigning, so a second run would show as "aa" for the file
    // "a", and a run together with an error would show as both texts joined.
    std::string outcome;
    const TRef<QkErrorRef> error = fCoordinator->coordinateReadingItemAtURL(
        URL(name).get(), options,
        [&](QkURLRef url) { outcome += url->lastPathComponent()->description(); });
    return error ? outcome + error->description() : outcome;
  }

  // A source that succeeds and notes what it was asked for.
  FakeMaterializer Noting() {
    return [this](tamsket::Path path, bool deep, Reply<Done> reply) {
      // Cuts off the folder and the slash after it: a deep request for "away" in the test's folder
      // is noted as "away deep".
      fAsked.push_back(path.substr(Path().size() + 1) + (deep ? " deep" : ""));
      // Replies before it returns, so the answer arrives while the coordinator is still inside
      // Fetch. Nothing is put on the disk: the item stays absent.
      reply(Done());
      return nullptr;
    };
  }

  // Every test gets a fixture of its own, so a cancellation in one test does not reach the next.
  const TRef<ZvFileCoordinator*> fCoordinator = ZvFileCoordinator::make();
  std::vector<std::string> fAsked;
};

TEST_F(FileCoordinator, ClaimsDoNotWaitForEachOtherAndGetTheCallersURLs) {
  Write("a");
  const TRef<ZvURL*> a = URL("a");
  const TRef<ZvURL*> missing = URL("missing");
  std::vector<QkURLRef> granted;
  std::vector<ZvFileCoordinator::Relinquish> open;
  // Keeps the blocks instead of calling them, so the earlier claims are still open when the next
  // one is made. If claims waited for each other, the test would hang here.
  const auto keep = [&](QkURLRef url, ZvFileCoordinator::Relinquish end) {
    granted.push_back(url);
    open.push_back(end);
  };
  EXPECT_FALSE(fCoordinator->_coordinateWritingItemAtURL(a.get(), 0, keep));
  EXPECT_FALSE(fCoordinator->_coordinateReadingItemAtURL(a.get(), kDeep, keep));
  // An item that does not exist has nothing to fetch, so reading it is no error for the
  // coordinator.
  EXPECT_FALSE(fCoordinator->_coordinateReadingItemAtURL(missing.get(), kPlain, keep));
  EXPECT_FALSE(fCoordinator->coordinateWritingItemAtURL(a.get(), ZvFileCoordinatorWritingForMoving,
                                                        missing.get(), 0,
                                                        [&](QkURLRef from, QkURLRef to) {
                                                          granted.insert(granted.end(), {from, to});
                                                        }));
  // Compares pointers: the accessors must get the caller's own URL objects, not equal ones.
  EXPECT_THAT(granted, ElementsAre(a.get(), a.get(), missing.get(), a.get(), missing.get()));
  for (const auto& end : open) end();
}

TEST_F(FileCoordinator, ACancellationLasts) {
  Write("a");
  // Nothing is waiting yet, so what follows shows that later claims fail too.
  fCoordinator->cancel();
  EXPECT_EQ(Read("a"), Failed(kECANCELED));
  EXPECT_TRUE(
      fCoordinator->coordinateWritingItemAtURL(URL("a").get(), 0, [](QkURLRef) { ADD_FAILURE(); }));
  // The empty list leaves out the loop over the items, so this covers the check that follows it.
  EXPECT_TRUE(
      fCoordinator->prepareForReadingItemsAtURLs({}, kPlain, {}, 0, [](auto) { ADD_FAILURE(); }));
}

TEST_F(FileCoordinator, WithoutASourceAbsentContentsCannotBeReadButMayBeWritten) {
  In(SourceMode::None, [&](FakeSources&) {
    MakeDataless(Write("dataless"));
    WritePlaceholder(Path(), "away");
    // It has the suffix of a placeholder but not the contents of one, so it must be read like any
    // other file.
    Write(".ordinary.wyrf", "describes nothing");
    // A dataless file, an item known only by its placeholder, and that placeholder under its own
    // name: all three need a source.
    for (const char* name : {"dataless", "away", ".away.wyrf"})
      EXPECT_EQ(Read(name), Failed(kEDEADLK)) << name;
    EXPECT_EQ(Read(".ordinary.wyrf"), ".ordinary.wyrf");
    EXPECT_FALSE(fCoordinator->coordinateWritingItemAtURL(
        URL("dataless").get(), ZvFileCoordinatorWritingForDeleting, [](QkURLRef) {}));
  });
}

TEST_F(FileCoordinator, AReadGoesByTheDiskNotByWhatTheURLKnew) {
  In(SourceMode::Providers, [&](FakeSources&) {
    // Asking also makes the URL remember the answer, and the test relies on this to get URLs with
    // old knowledge.
    const auto isDataless = [](QkURLRef url) {
      TRef<ZvObject*> value;
      QkURLCopyResourcePropertyForKey(url, _kQkURLIsSystemDatalessFaultKey, value);
      return value == kQkBooleanTrue;
    };
    MakeDataless(Write("a"));
    const TRef<ZvURL*> knowsDataless = URL("a");
    ASSERT_TRUE(isDataless(knowsDataless.get()));
    // The accessor must see the fetched state, so it cannot have been given the URL that still
    // remembers the item as dataless.
    const auto expectContents = [&](QkURLRef url) { EXPECT_FALSE(isDataless(url)); };
    EXPECT_FALSE(
        fCoordinator->coordinateReadingItemAtURL(knowsDataless.get(), kPlain, expectContents));

    const TRef<ZvURL*> knowsContents = URL("a");
    ASSERT_FALSE(isDataless(knowsContents.get()));
    // Changes the file behind the URL's back. `knowsContents` still says that nothing is missing,
    // so only a look at the disk can lead to a fetch.
    MakeDataless(Path("a"));
    EXPECT_FALSE(
        fCoordinator->coordinateReadingItemAtURL(knowsContents.get(), kPlain, [](auto) {}));
    // A fresh URL shows that the contents did arrive.
    EXPECT_FALSE(isDataless(URL("a").get()));
  });
}

TEST_F(FileCoordinator, TheCloudDriveIsAskedForTheItemOfAPlaceholder) {
  In(SourceMode::Legacy, [&](FakeSources& sources) {
    WritePlaceholder(Path(), "away");
    sources.cloudDrive->materializer.Set(Noting());
    // Asked for by the placeholder's name, the accessor gets the item's name.
    EXPECT_EQ(Read(".away.wyrf"), "away");
    EXPECT_EQ(Read("away", kDeep), "away");
    // Now a real file has the item's name. It is not dataless, so the read below adds no third
    // request to fAsked.
    Write("away");
    EXPECT_EQ(Read("away"), "away");
    EXPECT_THAT(fAsked, ElementsAre("away", "away deep"));
  });
}

TEST_F(FileCoordinator, ADeepReadWaitsForWhatLiesBelow) {
  In(SourceMode::LegacyAndProviders, [&](FakeSources& sources) {
    // A deep read walks only folders that may belong to a source, so both folders have to be made
    // known first.
    sources.providers->SetDomains({{.identifier = "d", .storagePaths = {Path("provided")}}});
    sources.cloudDrive->SetAccounts({{.root = Path("drive")}});
    sources.providers->materializer.Set(Noting());
    sources.cloudDrive->materializer.Set(Noting());
    for (const char* folder : {"provided/inner", "provided/whole", "drive/inner"})
      MakeFolder(folder);
    // Lies two levels below "provided", so the walk must go down into subfolders to find it.
    MakeDataless(Write("provided/inner/a"));
    Write("provided/whole/b");
    WritePlaceholder(Path("drive/inner"), "c");

    // Without the deep option, what is missing below does not matter.
    EXPECT_EQ(Read("provided"), "provided");
    EXPECT_EQ(Read("provided/whole", kDeep), "whole");
    EXPECT_THAT(fAsked, IsEmpty());
    const TRef<ZvURL*> provided = URL("provided");
    const TRef<ZvURL*> drive = URL("drive");
    const QkURLRef both[] = {provided.get(), drive.get()};
    EXPECT_FALSE(fCoordinator->prepareForReadingItemsAtURLs(
        both, kDeep, {}, 0, [&](auto) { fAsked.push_back("granted"); }));
    // Both sources were asked before the accessor ran. Each request names the folder that was to
    // be read, not the absent item that the walk came upon.
    EXPECT_THAT(fAsked, ElementsAre("provided deep", "drive deep", "granted"));
  });
}

TEST_F(FileCoordinator, OnlyASourcesFirstAnswerCountsAndNoneIsAFailure) {
  In(SourceMode::Providers, [&](FakeSources& sources) {
    MakeDataless(Write("a"));
    sources.providers->materializer.Set([](auto, bool, Reply<Done> reply) {
      // The failure comes first and decides the read. The success after it must change nothing.
      reply(Failure{.code = ENOSPC});
      reply(Done());
      return nullptr;
    });
    EXPECT_EQ(Read("a"), Failed(kENOSPC));
    // Lets go of the reply without using it. That has to count as a failure, or the read would
    // wait forever.
    sources.providers->materializer.Set([](auto, bool, auto) { return nullptr; });
    EXPECT_EQ(Read("a"), Failed(kEIO));
    // An exception from the source ends the read in the same way, and does not reach the caller.
    sources.providers->materializer.Set([](auto, bool, auto) -> tamsket::Token { throw 0; });
    EXPECT_EQ(Read("a"), Failed(kEIO));
  });
}

TEST_F(FileCoordinator, AWaitingReadEndsWithTheAnswerOrWithACancellation) {
  In(SourceMode::Providers, [&](FakeSources& sources) {
    MakeDataless(Write("a"));
    // The cancellation has to be the second round: it lasts, and both rounds share one
    // coordinator. The file stays dataless, as this source fetches nothing, so the second round
    // asks again.
    for (const bool cancels : {false, true}) {
      std::promise<Reply<Done>> asked;
      std::weak_ptr<void> work;
      sources.providers->materializer.Set([&](auto, bool, Reply<Done> reply) {
        const tamsket::Token token = std::make_shared<int>();
        // Only watches the token, so that the test can tell whether the coordinator has let go of
        // it.
        work = token;
        asked.set_value(std::move(reply));
        return token;
      });
      std::string outcome;
      std::thread reader([&] { outcome = Read("a"); });
      // Blocks until the source has been asked on the reader's thread, so the read has begun its
      // fetch before it is answered or cancelled.
      const Reply<Done> reply = asked.get_future().get();
      cancels ? fCoordinator->cancel() : reply(Done());
      reader.join();
      EXPECT_EQ(outcome, cancels ? Failed(kECANCELED) : "a");
      // The token must be gone after either ending. Dropping it is what tells the source to stop.
      EXPECT_TRUE(work.expired());
      reply(Done());  // too late, and harmless
    }
  });
}

}  // namespace
