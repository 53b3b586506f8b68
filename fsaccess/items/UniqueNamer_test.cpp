/*
 * Drives the namer with small callbacks of both forms and checks the names that come out, how long
 * the client's context is held, and what a failure leaves behind.
 */
#include "fsaccess/items/UniqueNamer.h"

#include <gtest/gtest.h>

namespace {

TString Next(TUniqueNamer& namer) {
  TString name;
  EXPECT_EQ(namer.NextUniqueName(name), kStatusOK);
  return name;
}

TEST(UniqueNamer, AsksWithTheTakenNameItsSuffixAndTheWantedName) {
  TUniqueNamer namer([](const BrindaUniStr255* current, const BrindaUniStr255* suffix,
                        NodeNameSyntaxHint hint, BrindaUniStr255* next) {
    EXPECT_EQ(hint.maximumLength, 255u);
    (TString(*next) + " " + TString(*current) + TString(*suffix)).CopyToBrindaUniStr255(next);
    return kStatusOK;
  });
  namer.SetSeed("a/b.txt", "a/b.txt");
  // `next` arrives holding the wanted name, so the callback joins "a/b.txt", a space, "a/b.txt"
  // and ".txt". The slashes turn into colons only on the way out. The second call gets this whole
  // result as the current name.
  EXPECT_EQ(Next(namer), "a:b.txt a:b.txt.txt");
  EXPECT_EQ(Next(namer), "a:b.txt a:b.txt a:b.txt.txt.txt");
}

TEST(UniqueNamer, KeepsTheClientsContextAsLongAsACopyLives) {
  struct Client {
    int references = 0;
    int count = 0;
  } client;
  const NodeClientContext context{&client,
                                  [](void* info) { ++static_cast<Client*>(info)->references; },
                                  [](void* info) { --static_cast<Client*>(info)->references; }};
  const auto number = [](QkStringRef current, QkStringRef, NodeClientContext* of,
                         QkStringRef* next) {
    const int count = ++static_cast<Client*>(of->info)->count;
    // From the third call on there is success without a name, and the namer stays at "a12".
    if (count < 3) *next = TRef<QkStringRef>(TString(current) + std::to_string(count)).detach();
    return kStatusOK;
  };
  {
    std::optional<TUniqueNamer> first(std::in_place, number, &context);
    TUniqueNamer copy = *first;
    // The copy alone must now keep the context alive.
    first.reset();
    copy.SetSeed("a", "a");
    EXPECT_EQ(Next(copy), "a1");
    EXPECT_EQ(Next(copy), "a12");
    EXPECT_EQ(Next(copy), "a12");  // the client gave none
    EXPECT_GT(client.references, 0);
  }
  // Each retain has been matched by a release once the last copy is gone.
  EXPECT_EQ(client.references, 0);
}

TEST(UniqueNamer, AFailureLeavesTheName) {
  TString name;
  TUniqueNamer none(NodeUniqueNameCallback{});
  none.SetSeed("a", "a");
  EXPECT_EQ(none.NextUniqueName(name), kStatusNoValue);
  EXPECT_EQ(name, "a");
}

}  // namespace
