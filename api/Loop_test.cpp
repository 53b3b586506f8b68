/*
 * Checks when the library retains, runs and releases a client's block, and when autoreleased
 * objects end. Client records those calls as letters, so one string shows both their number and
 * their order.
 */
#include "tamsket/Loop.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/threads/Dispatch.h"

namespace {

// Writes down what the library does with its block.
struct Client {
  template <char kLetter>
  static void Note(void* info) {
    static_cast<Client*>(info)->calls += kLetter;
  }
  VKStatus Post(VKDispatchQueueRef queue, void (*function)(void*) = Note<'f'>) {
    // The block lives on the stack and is gone when Post returns, so the queue has to work from a
    // copy.
    const VKBlock block{function, {this, Note<'+'>, Note<'-'>}};
    return VKDispatchQueueAsync(queue, &block);
  }
  std::string calls;
};

TEST(Loop, ABlockIsRetainedOnceAndReleasedWhenItHasRun) {
  Client client;
  ASSERT_EQ(client.Post(VKDispatchQueueGetMain()), kStatusOK);
  EXPECT_EQ(client.calls, "+");
  // Nothing runs until the loop is driven: "+" becomes "+f-" here, and a second call finds nothing
  // due.
  EXPECT_TRUE(VKMainLoopRunDue());
  EXPECT_EQ(client.calls, "+f-");
  EXPECT_FALSE(VKMainLoopRunDue());
}

TEST(Loop, ABlockThatIsRefusedIsNotRetained) {
  Client client;
  EXPECT_EQ(client.Post(nullptr), kStatusNoValue);
  // An object of another class is refused just like null.
  EXPECT_EQ(client.Post(reinterpret_cast<VKDispatchQueueRef>(kQkNull)), kStatusNoValue);
  EXPECT_EQ(client.Post(VKDispatchQueueGetMain(), /*function=*/nullptr), kStatusNoValue);
  EXPECT_EQ(VKDispatchQueueAsync(VKDispatchQueueGetMain(), nullptr), kStatusNoValue);
  EXPECT_EQ(client.calls, "");
}

TEST(Loop, AReleasedQueueStillRunsItsBlocks) {
  const TRef<DispatchSemaphore*> ran = DispatchSemaphore::make(0);
  const VKBlock block{
      [](void* info) { static_cast<DispatchSemaphore*>(info)->signal(); },
      {ran.get(), [](void* info) { QkRetain(info); }, [](void* info) { QkRelease(info); }}};
  const VKDispatchQueueRef queue = VKDispatchQueueCreate(nullptr);
  ASSERT_EQ(VKDispatchQueueAsync(queue, &block), kStatusOK);
  // Gives up the client's only reference while the block may still be waiting. If it were dropped
  // with the queue, the wait below would never end.
  QkRelease(queue);
  ran->wait();
}

TEST(Loop, AScopeEndsWhatWasLentInsideIt) {
  struct Lent final : ZvObject {
    explicit Lent(int& count) : alive(++count) {}
    ~Lent() override { --alive; }
    int& alive;
  };
  int alive = 0;
  const VKAutoreleaseScope outer = VKAutoreleaseScopeBegin();
  QkAutorelease<Lent*>(TAutoRef(new Lent(alive)));
  const VKAutoreleaseScope inner = VKAutoreleaseScopeBegin();
  QkAutorelease<Lent*>(TAutoRef(new Lent(alive)));
  VKAutoreleaseScopeEnd(inner);
  // Ending the inner scope frees only what was lent after it began, so the count goes from 2 to 1.
  EXPECT_EQ(alive, 1);
  VKAutoreleaseScopeEnd(outer);
  EXPECT_EQ(alive, 0);
}

}  // namespace
