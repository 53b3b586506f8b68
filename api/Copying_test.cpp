#include "tamsket/Copying.h"

#include "api/ClientTest.h"
#include "foundation/Log.h"
#include "tests/LogRecorder.h"

namespace {

class Copying : public ClientTest {
 protected:
  void SetUp() override {
    ClientTest::SetUp();
    File("a", "text");
    Folder("to");
  }

  // Without a folder there is no destination.
  VKStatus Operate(_FSOperationKind kind, const std::string& source, const std::string& folder = "",
                   FileOperationMask options = kFSNoOptions, QkStringRef name = nullptr) {
    const TRef<QkURLRef> destination = folder.empty() ? nullptr : URL(folder);
    QkURLRef result = nullptr;
    const VKStatus status =
        _NodeOperationV5(this, kind, URL(source).get(), destination.get(), &result, name, options,
                         &fCallbacks, /*statusInterval=*/0, /*context=*/nullptr);
    const TAutoRef held(result);
    fResult = held ? held->path()->utf8() : "none";
    return status;
  }

  _NodeOperationCopyCallbacksV5 fCallbacks = {};
  std::string fResult;
};

TEST_F(Copying, RefusesWhatIsIncomplete) {
  const auto operate = [&](const void* client, QkURLRef source,
                           const _NodeOperationCopyCallbacksV5* callbacks) {
    return _NodeOperationV5(client, kFSCopy, source, URL("to").get(), nullptr, nullptr,
                            kFSNoOptions, callbacks, 0, nullptr);
  };
  EXPECT_EQ(operate(nullptr, URL("a").get(), &fCallbacks), kStatusNoValue);
  EXPECT_EQ(operate(this, nullptr, &fCallbacks), kStatusNoValue);
  EXPECT_EQ(operate(this, URL("a").get(), nullptr), kStatusNoValue);

  EXPECT_EQ(Operate(kFSCopy, "missing", "to"), kStatusNotFound);
  EXPECT_EQ(Operate(kFSCopy, "a", "missing"), kStatusNotFound);
  EXPECT_EQ(Operate(kFSCopy, "a"), kStatusIOError);
  EXPECT_EQ(Operate(kFSMoveToTrash, "a", "to"), kStatusIOError);
  EXPECT_EQ(Operate(kFSMoveToTrash, "a", "", kFSNoOptions, "b"_qk), kStatusIOError);
  EXPECT_EQ(Read("a"), "text");
}

TEST_F(Copying, OnlyRootMayKeepOwnersUnlessTheClientInsists) {
  EXPECT_EQ(Operate(kFSBackUp, "a", "to"), kStatusIOError);
  EXPECT_EQ(Operate(kFSCopy, "a", "to", kFSExactPermissions), kStatusIOError);
  EXPECT_EQ(Operate(kFSMove, "a", "to", kFSExactPermissionsToo), kStatusIOError);
  EXPECT_FALSE(Has("to/a"));
  EXPECT_EQ(Operate(kFSBackUp, "a", "to", kFSMayKeepOwners), kStatusOK);
  EXPECT_EQ(Read("to/a"), "text");
  EXPECT_EQ(Operate(kFSMoveToTrash, "a", "", kFSExactPermissions), kStatusOK);
  EXPECT_FALSE(Has("a"));
}

TEST_F(Copying, TheLogTellsWhichErrorAClientDoesNotGet) {
  SetLogWithVantlog(true);
  const LogRecorder log;
  EXPECT_EQ(Operate(_FSOperationKind{7}, "a", "to"), kStatusIOError);
  EXPECT_THAT(log.lines(),
              testing::Contains("CopyEngine 3: _NodeOperationV5 error #-8062 turned into ioErr"));
}

TEST_F(Copying, GivesTheNewItem) {
  EXPECT_EQ(Operate(kFSCopy, "a", "to", kFSNoOptions, "b"_qk), kStatusOK);
  EXPECT_EQ(fResult, At("to/b"));
  EXPECT_EQ(Read("to/b"), "text");
  EXPECT_EQ(Operate(kFSMove, "a", "to"), kStatusOK);
  EXPECT_EQ(fResult, At("to/a"));
  EXPECT_EQ(Operate(kFSMoveToTrash, "to/a"), kStatusOK);
  EXPECT_EQ(Read(std::filesystem::relative(fResult, Path())), "text");
  EXPECT_FALSE(Has("a") || Has("to/a"));
}

TEST_F(Copying, AClientCanCancel) {
  fCallbacks.cancel = [](const void* client, void*) { return client != nullptr; };
  EXPECT_EQ(Operate(kFSCopy, "a", "to"), kStatusCancelled);
  EXPECT_EQ(fResult, "none");
  EXPECT_FALSE(Has("to/a"));
}

TEST_F(Copying, MigratesAFileOfAnyUser) {
  const auto migrate = [&](const void* client, const char* source, const char* folder) {
    const TRef<QkURLRef> from = source ? URL(source) : nullptr;
    const TRef<QkURLRef> to = folder ? URL(folder) : nullptr;
    return _NodeKXKMigrate(client, from.get(), to.get(), nullptr, nullptr, kFSNoOptions, {}, 0,
                           nullptr);
  };
  EXPECT_EQ(migrate(nullptr, "a", "to"), kStatusNoValue);
  EXPECT_EQ(migrate(this, nullptr, "to"), kStatusNoValue);
  EXPECT_EQ(migrate(this, "a", nullptr), kStatusIOError);
  EXPECT_EQ(migrate(this, "missing", "to"), kStatusNotFound);
  EXPECT_EQ(migrate(this, "a", "to"), kStatusOK);
  EXPECT_EQ(Read("to/a"), "text");
}

}  // namespace
