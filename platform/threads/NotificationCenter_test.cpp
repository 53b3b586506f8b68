/*
 * Checks who is called for a name and an object, what a removal takes away, and that callbacks may
 * change the centre during a delivery. The fixture registers observers whose address is their name
 * as text; each call appends that name to a list, which Post() empties first and then returns.
 */
#include "platform/threads/NotificationCenter.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/objects/Values.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class NotificationCenter : public testing::Test {
 protected:
  void Observe(const char* who, QkStringRef name, QkTypeRef object = nullptr) {
    fCenter.addObserver(who, name, object,
                        [this](auto&, const void* observer, auto*, auto*, auto*) {
                          fCalled.emplace_back(static_cast<const char*>(observer));
                        });
  }
  std::vector<std::string> Post(QkStringRef name, QkTypeRef object = nullptr) {
    fCalled.clear();
    fCenter.post(name, object, nullptr);
    return fCalled;
  }

  QkNotificationCenter fCenter;
  std::vector<std::string> fCalled;
  // Observers are compared by address, so adding and removing must pass the same pointer.
  const char* const fAnn = "Ann";
  const char* const fBob = "Bob";
};

TEST_F(NotificationCenter, DeliversByNameAndObject) {
  Observe(fAnn, "moved"_qk);
  Observe(fBob, "moved"_qk, "/a"_qk);
  // This object is made at run time, not by the literal, and still has to match, since objects are
  // compared with QkEqual and not by address.
  EXPECT_THAT(Post("moved"_qk, ZvString::withUTF8("/a").get()), ElementsAre("Ann", "Bob"));
  EXPECT_THAT(Post("moved"_qk, "/b"_qk), ElementsAre("Ann"));
  EXPECT_THAT(Post("gone"_qk, "/a"_qk), IsEmpty());
}

TEST_F(NotificationCenter, RemovesByObserverNameAndObject) {
  Observe(fAnn, "moved"_qk, "/a"_qk);
  Observe(fAnn, "moved"_qk, "/b"_qk);
  Observe(fBob, "moved"_qk);
  Observe(fBob, "gone"_qk);

  fCenter.removeObserver(fAnn, "moved"_qk, "/a"_qk);
  EXPECT_THAT(Post("moved"_qk, "/a"_qk), ElementsAre("Bob"));
  EXPECT_THAT(Post("moved"_qk, "/b"_qk), ElementsAre("Ann", "Bob"));

  // With both null, Ann's registration for "/b" and Bob's for any object go; Bob's for "gone" has
  // another name and stays.
  fCenter.removeObserver(nullptr, "moved"_qk, nullptr);
  EXPECT_THAT(Post("moved"_qk, "/b"_qk), IsEmpty());
  EXPECT_THAT(Post("gone"_qk), ElementsAre("Bob"));
}

TEST_F(NotificationCenter, CallbacksMayRemoveAndPost) {
  fCenter.addObserver(fAnn, "moved"_qk, nullptr,
                      [&](auto& center, auto*, auto* name, auto*, auto*) {
                        // Removes its own registration and Bob's while the outer post still has
                        // both in its copy, so Bob is skipped by his flag. The one "Ann" in the
                        // result comes from the nested post of "gone".
                        center.removeObserver(nullptr, name, nullptr);
                        center.post("gone"_qk, nullptr, nullptr);
                      });
  Observe(fBob, "moved"_qk);
  Observe(fAnn, "gone"_qk);
  EXPECT_THAT(Post("moved"_qk), ElementsAre("Ann"));
}

}  // namespace
