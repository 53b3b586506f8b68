/*
 * Tests the change events of the node library from a client's side: registration, the queue, the
 * wake-up and handler callbacks, the getters of an event, and the reply to a waiting operation.
 * The fixture makes a fresh event queue for a test, and notifiers tie that queue to a client's
 * `info`. A test registers a notifier on a node, causes a change and then takes events from the
 * queue, either directly or by running the main loop in `WaitFor`. Tests of the getters skip the
 * queue and build their events with `Event`. An event fetched from the queue is lent, so whoever
 * needs it for longer keeps it in a `TRef`.
 */
#include "tamsket/Events.h"

#include <future>
#include <thread>
#include <tuple>

#include "api/ClientTest.h"
#include "events/NodeEvent.h"
#include "platform/objects/Collections.h"
#include "platform/threads/RunLoop.h"
#include "tamsket/Operations.h"

namespace {

// A global, since the wake-up callback captures nothing and isn't given a pointer to the test. It
// is never set back to zero, so a test can only ask whether it has grown.
int gWakeUps = 0;

class EventsTest : public ClientTest {
 protected:
  // The base is set up first and torn down last, so the queue lives entirely within the time that
  // the base provides for.
  void SetUp() override {
    ClientTest::SetUp();
    ASSERT_EQ(NodeNewEventQueue(&fQueue), kStatusOK);
  }
  void TearDown() override {
    EXPECT_EQ(NodeDisposeEventQueue(fQueue), kStatusOK);
    ClientTest::TearDown();
  }

  // A notifier whose client counts wake-ups.
  TRef<NodeNotifierRef> Notifier(void* info = nullptr) const {
    // `TAutoRef` takes over the reference that the new notifier comes with. The two null callbacks
    // mean that nothing retains `info`, so it has to outlive the notifier, as the local `client`
    // does in the first test.
    return TAutoRef(NodeNewChangeNotifier(fQueue, [](OpaqueEventQueue) { ++gWakeUps; },
                                          {info, nullptr, nullptr}));
  }

  // Runs the main loop until the client finds such an event.
  TRef<NodeEventRef> WaitFor(NodeEventKind kind) const {
    // Events of other kinds that come before the wanted one are taken from the queue and dropped,
    // so a test has to wait for kinds in the order in which they arrive. The result is null if the
    // run loop gives up first.
    TRef<NodeEventRef> found;
    RunLoop::main()->runUntil([&] {
      // `!found` is tested before the next fetch, so events behind the match stay in the queue for
      // a later call.
      for (NodeEventRef event; !found && NodeEventGetNextEvent(&event, fQueue);)
        if (Read(NodeEventGetKind, event) == kind) found = event;
      return static_cast<bool>(found);
    });
    return found;
  }

  // The shape shared by the getters of an event. It lets `Read` deduce `T` from the getter alone,
  // so that `Read(NodeEventGetKind, event)` gives a `NodeEventKind`.
  template <class T>
  using Reader = VKStatus (*)(NodeEventRef, T*);

  // Expects the getter itself to succeed. If it doesn't, the test is marked as failed but goes on
  // with a zero or null value.
  template <class T>
  static T Read(Reader<T> read, const TRef<NodeEventRef>& event) {
    T value = {};
    EXPECT_EQ(read(event.get(), &value), kStatusOK);
    return value;
  }
  // For getters that return a reference of the caller's own: `TAutoRef` adopts it, where a plain
  // `TRef` would retain once more and leak.
  static TRef<NodeRef> Copy(Reader<NodeRef> read, const TRef<NodeEventRef>& event) {
    return TAutoRef(Read(read, event));
  }

  OpaqueEventQueue fQueue = 0;
};

// Makes an event without a registration or a queue, so that a test can choose the kind, node,
// property and value freely.
template <class... Arguments>
TRef<NodeEventRef> Event(Arguments&&... arguments) {
  return TNodeEventPtr::CreateNodeEvent(std::forward<Arguments>(arguments)...).AsEventRef();
}

TEST_F(EventsTest, TellAnObserverOfAFolderWhichFileIsNew) {
  const TRef<NodeRef> folder = Handle();
  // Only the address of this variable matters. It has to come back as the event's context info.
  int client = 0;
  const TRef<NodeNotifierRef> notifier = Notifier(&client);
  ASSERT_EQ(NodeRegisterChangeNotification(folder.get(), notifier.get(), kNotifyChildren),
            kStatusOK);
  // The file may only be created after the first sync is over. Otherwise it could already belong
  // to the folder's initial contents and not be told as a new child.
  ASSERT_TRUE(WaitFor(kEventSyncCompleted));
  File("new");
  const TRef<NodeEventRef> event = WaitFor(kEventChildAdded);
  ASSERT_TRUE(event);
  EXPECT_EQ(Copy(NodeEventCopyNode, event), Handle("new"));
  EXPECT_EQ(Copy(NodeEventCopyRegistrationParent, event), folder);
  EXPECT_EQ(Copy(NodeEventCopyResolvedParent, event), folder);
  EXPECT_EQ(Read(NodeEventGetContextInfo, event), &client);
  EXPECT_GT(gWakeUps, 0);
  // `client` and `notifier` are locals, so the registration is given up before they go.
  EXPECT_EQ(NodeUnregisterChangeNotification(folder.get(), notifier.get(), kNotifyChildren),
            kStatusOK);
}

TEST_F(EventsTest, AreDroppedOnceTheirRegistrationIsGivenUp) {
  const TRef<NodeRef> file = FileHandle("a");
  const TRef<NodeNotifierRef> notifier = Notifier();
  NodeRegisterChangeNotification(file.get(), notifier.get(), kNotifySelf);
  // Two events are now waiting. Taking one shows that they were queued, in the order of sending;
  // the other is still pending when the registration ends.
  EXPECT_EQ(NodeEventSendPropertyChangedEvent(file.get(), prLabel), kStatusOK);
  EXPECT_EQ(NodeEventSendPropertyChangedEvent(file.get(), prName), kStatusOK);
  NodeEventRef event = nullptr;
  ASSERT_TRUE(NodeEventGetNextEvent(&event, fQueue));
  EXPECT_EQ(Read(NodeEventGetProperty, event), prLabel);
  NodeUnregisterChangeNotification(file.get(), notifier.get(), kNotifySelf);
  // The pending `prName` event must be gone. `event` still holds the first event at this point, so
  // the check after it shows that a failed fetch resets the pointer to null.
  EXPECT_FALSE(NodeEventGetNextEvent(&event, fQueue));
  EXPECT_FALSE(event);
}

TEST_F(EventsTest, ComeOnlyWhileTheLibraryIsOpen) {
  const TRef<NodeRef> folder = Handle();
  const TRef<NodeNotifierRef> notifier = Notifier();
  // With the library closed, registering, sending and unregistering still report success, but no
  // event reaches the queue.
  NodeContextClose();
  EXPECT_EQ(NodeRegisterChangeNotification(folder.get(), notifier.get(), kNotifyChildren),
            kStatusOK);
  EXPECT_EQ(NodeEventSendPropertyChangedEvent(folder.get(), prName), kStatusOK);
  NodeEventRef event = nullptr;
  EXPECT_FALSE(NodeEventGetNextEvent(&event, fQueue));
  EXPECT_EQ(NodeUnregisterChangeNotification(folder.get(), notifier.get(), kNotifyChildren),
            kStatusOK);
}

TEST_F(EventsTest, GoToTheHandlerOfTheirNotifier) {
  // Empties the queue whenever it is tickled and passes each event on to the handler of its
  // notifier. The loop is needed because one tickle may stand for several events.
  const NodeTickleBlock dispatchAll{[](void*, OpaqueEventQueue queue) {
                                      for (NodeEventRef event;
                                           NodeEventGetNextEvent(&event, queue);)
                                        NodeDispatchEvent(event);
                                    },
                                    {}};
  const OpaqueEventQueue queue = NodeNewEventQueueWithTickleBlock(&dispatchAll);
  struct Client {
    TRef<NodeRef> file, heardOf;
    int references = 0;
  } clients[] = {{FileHandle("a"), {}}, {FileHandle("b"), {}}};
  for (Client& client : clients) {
    // The retain and release callbacks count how often the notifier holds its `info`.
    const NodeEventHandlerBlock handler{
        [](void* info, NodeEventRef event) {
          static_cast<Client*>(info)->heardOf = Copy(NodeEventCopyNode, event);
        },
        {&client, [](void* info) { ++static_cast<Client*>(info)->references; },
         [](void* info) { --static_cast<Client*>(info)->references; }}};
    const NodeNotifierRef notifier =
        NodeNewChangeHandlerOnQueue(queue, &handler, VKDispatchQueueGetMain(), nullptr);
    NodeRegisterChangeNotification(client.file.get(), notifier, kNotifySelf);
    NodeEventSendPropertyChangedEvent(client.file.get(), prName);
    // The handler is called on the main dispatch queue, so the main loop has to run for it.
    // `heardOf` starts out null and matches `file` only after the handler has stored the event's
    // node.
    EXPECT_TRUE(RunLoop::main()->runUntil([&] { return client.heardOf == client.file; }));
    NodeUnregisterChangeNotification(client.file.get(), notifier, kNotifySelf);
    NodeDisposeNotifier(notifier);
    // By now the registration and the notifier are both gone, so every retain of `info` must have
    // been matched by a release.
    EXPECT_EQ(client.references, 0);
  }
  NodeDisposeEventQueue(queue);
}

// A notifier without an `info` is a client of its own, whatever numbers the others use.
TEST_F(EventsTest, OfAClientWithoutInfoAreItsOwn) {
  const TRef<NodeRef> file = FileHandle("a");
  const TRef<NodeNotifierRef> notifier = Notifier(nullptr);
  NodeRegisterChangeNotification(file.get(), notifier.get(), kNotifySelf);
  // The numbers 1 to 99 serve as `info` pointers that are never followed. Were a null `info`
  // replaced by some small number internally, one of these calls would end the registration under
  // test.
  for (uintptr_t number = 1; number < 100; ++number) {
    const TRef<NodeNotifierRef> other = TAutoRef(NodeNewChangeNotifier(
        fQueue, nullptr, {reinterpret_cast<void*>(number), nullptr, nullptr}));
    NodeUnregisterChangeNotification(file.get(), other.get(), kNotifySelf);
  }
  NodeEventSendPropertyChangedEvent(file.get(), prName);
  NodeEventRef event = nullptr;
  ASSERT_TRUE(NodeEventGetNextEvent(&event, fQueue));
  EXPECT_EQ(Read(NodeEventGetContextInfo, event), nullptr);
}

// Collects the kinds for which a getter succeeds. The events carry no value, so success depends on
// the kind alone. Kinds are tried in numeric order, and the expected lists have to be in that
// order too.
template <class T>
std::vector<NodeEventKind> KindsWith(VKStatus (*read)(NodeEventRef, T*)) {
  std::vector<NodeEventKind> kinds;
  for (uint32_t kind = kEventDeleted; kind <= kEventOperationStepEnded; ++kind) {
    T value = {};
    const VKStatus status = read(Event(NodeEventKind{kind}, TNodePtr()).get(), &value);
    if (status == kStatusOK) kinds.push_back(NodeEventKind{kind});
  }
  return kinds;
}

TEST_F(EventsTest, HaveTheValuesOfTheirKind) {
  using Kinds = std::vector<NodeEventKind>;
  const Kinds metadata{kEventMetadataAttributes, kEventMetadataDisplayValues};
  EXPECT_EQ(KindsWith(NodeEventGetPwAttributeValues), metadata);
  EXPECT_EQ(KindsWith(NodeEventGetString), metadata);
  EXPECT_EQ(KindsWith(NodeEventGetBookmarkData), Kinds{kEventBookmarkData});
  EXPECT_EQ(KindsWith(NodeEventGetLocationData), Kinds{kEventLocationData});
  EXPECT_EQ(KindsWith(NodeEventGetMonitor),
            (Kinds{kEventOperationCompleted, kEventOperationStatus, kEventOperationError,
                   kEventOperationConflicts, kEventOperationProviderConflict}));

  // Wraps an object as the value of an event; `prName` is there only because a property comes
  // before the value.
  const auto withValue = [](NodeEventKind kind, const auto& object) {
    return Event(kind, TNodePtr(), prName, TPropertyValue(object.get()));
  };
  const TRef<QkURLRef> url = TAutoRef(QkURLCreateWithFileSystemPath(kQkURLTagNamesKey, false));
  const TRef<QkDataRef> data = TAutoRef(QkDataCreate("data", 4));
  const TRef<QkDictionaryRef> dictionary = TAutoRef(QkDictionaryCreate(nullptr, nullptr, 0));
  EXPECT_EQ(Read(NodeEventGetLocationData, withValue(kEventLocationData, url)), url);
  EXPECT_EQ(Read(NodeEventGetBookmarkData, withValue(kEventBookmarkData, data)), data);
  EXPECT_EQ(Read(NodeEventGetPwAttributeValues, withValue(kEventMetadataAttributes, dictionary)),
            dictionary);
  // A value of the wrong type is not an error: the getter succeeds, as `Read` expects, and gives
  // null.
  EXPECT_EQ(Read(NodeEventGetPwAttributeValues, withValue(kEventMetadataAttributes, url)), nullptr);

  uint32_t type = 0;
  QkDictionaryRef contents = nullptr;
  EXPECT_EQ(
      NodeEventGetClippingData(withValue(kEventClippingData, dictionary).get(), &type, &contents),
      kStatusOK);
  // The type of a clipping travels in the event's property, so it comes back as `prName`.
  EXPECT_EQ(type, prName);
  EXPECT_EQ(contents, dictionary.get());
  // Both outputs still hold the results of the call before, so the zero and the null below prove
  // that a refusal clears them.
  EXPECT_EQ(NodeEventGetClippingData(withValue(kEventMoved, dictionary).get(), &type, &contents),
            kStatusNoValue);
  EXPECT_EQ(type, 0u);
  EXPECT_EQ(contents, nullptr);
}

TEST_F(EventsTest, TellAStatusAndAPropertyOnlyWhereTheyHaveOne) {
  // The same value, `kStatusNoTarget`, goes into each event, and the kind decides what is made of
  // it. `kStatusNoValue` is here the status that is read, while the getter itself returns
  // `kStatusOK`.
  const auto statusOf = [](NodeEventKind kind) {
    return Read(NodeEventGetStatus,
                Event(kind, TNodePtr(), prName, TPropertyValue(int32_t{kStatusNoTarget})));
  };
  EXPECT_EQ(statusOf(kEventAliasFailed), kStatusNoTarget);
  EXPECT_EQ(statusOf(kEventBookmarkData), kStatusOK);
  EXPECT_EQ(statusOf(kEventPropertyChanged), kStatusNoValue);

  const auto propertyOf = [](NodeEventKind kind) {
    return Read(NodeEventGetProperty, Event(kind, TNodePtr(), prName));
  };
  EXPECT_EQ(propertyOf(kEventChildPropertyChanged), prName);
  EXPECT_EQ(propertyOf(kEventMoved), prNullProperty);
}

TEST_F(EventsTest, GiveThePermissionsThatWereAskedFor) {
  const TRef<QkFileSecurityRef> security = TAutoRef(QkFileSecurityCreate(1, 2, 0640));
  // The two sevens mark fields before the call: `reserved` has to keep its 7, and `access` has to
  // be overwritten with 0.
  FSPermissionInfo info = {0, 0, 7, 7, 0, nullptr};
  EXPECT_EQ(
      NodeEventCopyFSPermissionInfo(Event(kEventPropertyChanged, TNodePtr(), prName).get(), &info),
      kStatusNoValue);
  EXPECT_EQ(NodeEventCopyFSPermissionInfo(Event(kEventPropertyChanged, TNodePtr(), prSecurityRef,
                                                TPropertyValue(security.get()))
                                              .get(),
                                          &info),
            kStatusOK);
  // The security object comes with a reference for the caller, which `TAutoRef` releases. The
  // unary plus makes a temporary of each field, so that no reference is bound to the field itself.
  EXPECT_EQ(TAutoRef(+info.security), security);
  EXPECT_EQ(std::tuple(+info.owner, +info.group, +info.reserved, +info.access, +info.mode),
            std::tuple(1u, 2u, 7, 0, 0640));
}

TEST_F(EventsTest, OfAnOperationTakeTheClientsReply) {
  OperationOptionsBlock options = {};
  options.info = this;
  options.eventQueue = fQueue;
  // `NotifyAndWait` blocks until the client replies, so it runs on a thread of its own while this
  // one plays the client.
  const auto operation = std::async(std::launch::async, [&] {
    return TNodeEvent::NotifyAndWait({kEventOperationConflicts, {}}, options);
  });
  NodeEventRef event = nullptr;
  while (!NodeEventGetNextEvent(&event, fQueue)) std::this_thread::yield();
  EXPECT_EQ(Read(NodeEventGetContextInfo, event), this);
  // The handle is copied out of the monitor, as it is needed again after the operation has ended.
  const NodeReplyHandle reply = Read(NodeEventGetMonitor, event)->reply;
  EXPECT_EQ(NodeEventPostReply(reply), kStatusOK);
  // Only once the operation has returned is its reply surely used up, and a second post is
  // refused.
  operation.wait();
  EXPECT_EQ(NodeEventPostReply(reply), kStatusBadParameter);
}

// Tries a getter with no event, with an object that is not an event, and with nowhere to put the
// value. All three have to give `kStatusNoValue`.
template <class T>
void ExpectRefusals(VKStatus (*read)(NodeEventRef, T*)) {
  T value = {};
  EXPECT_EQ(read(nullptr, &value), kStatusNoValue);
  EXPECT_EQ(read(reinterpret_cast<NodeEventRef>(kQkNull), &value), kStatusNoValue);
  EXPECT_EQ(read(Event(kEventBookmarkData, TNodePtr()).get(), nullptr), kStatusNoValue);
}

TEST_F(EventsTest, RefuseWhatIsNoneOfThem) {
  ExpectRefusals(NodeEventGetKind);
  ExpectRefusals(NodeEventCopyNode);
  ExpectRefusals(NodeEventGetProperty);
  ExpectRefusals(NodeEventGetBookmarkData);
  ExpectRefusals(NodeEventGetLocationData);
  ExpectRefusals(NodeEventCopyFSPermissionInfo);
  // These calls return nothing, so the test is that they come back at all.
  NodeDispatchEvent(nullptr);
  NodeDispatchEvent(reinterpret_cast<NodeEventRef>(kQkNull));
  EXPECT_EQ(NodeNewEventQueue(nullptr), kStatusNoValue);

  const auto notifier = Notifier();
  const auto noNode = reinterpret_cast<NodeRef>(kQkNull);
  // Both functions have the same signature, so one loop covers them. A missing notifier gives
  // `kStatusNoValue`, an object that is not a node `kStatusNoItem`.
  for (const auto call : {NodeRegisterChangeNotification, NodeUnregisterChangeNotification}) {
    EXPECT_EQ(call(Handle().get(), nullptr, kNotifySelf), kStatusNoValue);
    EXPECT_EQ(call(noNode, notifier.get(), kNotifySelf), kStatusNoItem);
  }
  EXPECT_EQ(NodeEventSendPropertyChangedEvent(noNode, prName), kStatusNoItem);
}

TEST_F(EventsTest, ComeFromAFolderThatTheClientHasListedInTheBackground) {
  const TRef<NodeRef> folder = FolderHandle("folder");
  // Returns before the folder is listed; the loop below yields its time to the threads that do the
  // listing.
  NodeStartPopulationIfNeeded(folder.get(), kPopulateWithProperties);
  while (!NodeOf(folder)->IsPopulated()) std::this_thread::yield();
  NodeRestartObserving(folder.get(), kRestartDescendants);  // no provider: nothing to do
}

}  // namespace
