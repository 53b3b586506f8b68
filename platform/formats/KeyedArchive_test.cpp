/*
 * Sends objects through archivedData() and unarchivedObject() and compares their descriptions.
 * Person is a small ZvCoding class with a name and friends, so objects can be nested.
 * ThroughArchive() tells a failure to write ("not archived") from a failure to read ("refused").
 */
#include "platform/formats/KeyedArchive.h"

#include <gtest/gtest.h>

namespace {

class Person final : public ZvCoding {
 public:
  Person(TRef<ZvString*> name, TRef<ZvObject*> friends)
      : fName(std::move(name)), fFriends(std::move(friends)) {}

  static TRef<ZvObject*> initWithCoder(ZvKeyedUnarchiver& coder) {
    // C++ leaves the order of these two calls open, which does no harm because values are found by
    // key.
    return TAutoRef<ZvObject*>(new Person(coder.decodeObject<ZvString>("name"_qk),
                                          coder.decodeObject<ZvArray>("friends"_qk)));
  }
  std::string_view codingClass() const override { return "Person"; }
  void encodeWithCoder(ZvKeyedArchiver& coder) const override {
    coder.encodeObject(fName.get(), "name"_qk);
    coder.encodeObject(fFriends.get(), "friends"_qk);
  }
  std::string description() const override {
    return (fName ? fName->description() : "nobody") + (fFriends ? fFriends->description() : "");
  }

 private:
  TRef<ZvString*> fName;
  // Of any kind, though initWithCoder() demands an array, so that a test can archive a Person that
  // cannot be read back.
  TRef<ZvObject*> fFriends;
};

constexpr ZvKeyedUnarchiver::Class kPerson[] = {{"Person", Person::initWithCoder}};

TRef<ZvObject*> PersonNamed(const TRef<ZvString*>& name, const TRef<ZvObject*>& friends = nullptr) {
  return TAutoRef<ZvObject*>(new Person(name, friends));
}

std::string ThroughArchive(const TRef<ZvObject*>& object,
                           std::span<const ZvKeyedUnarchiver::Class> classes = kPerson) {
  const TRef<ZvData*> data = ZvKeyedArchiver::archivedData(object.get());
  if (!data) return "not archived";
  const TRef<ZvObject*> read = ZvKeyedUnarchiver::unarchivedObject(data->bytes(), classes);
  return read ? read->description() : "refused";
}

TEST(KeyedArchive, KeepsObjectsAndWhatTheyHold) {
  // The dictionary has a "$class" of its own that says Person. It must come back as a dictionary
  // although no class is passed.
  const TRef<ZvObject*> names =
      ZvDictionary::with({{"$class"_qk, "Person"_qk}, {"list"_qk, ZvArray::with({"a"_qk})}});
  const TRef<ZvData*> data = ZvKeyedArchiver::archivedData(names.get());
  EXPECT_TRUE(QkEqual(ZvKeyedUnarchiver::unarchivedObject(data->bytes()).get(), names.get()));

  const TRef<ZvObject*> friends = ZvArray::with({PersonNamed("Ann"_qk), PersonNamed(nullptr)});
  // Ann's friends and the second friend's name are null. They are left out of the archive and come
  // back as null, not as a failure.
  EXPECT_EQ(ThroughArchive(PersonNamed("Joe"_qk, friends)), "Joe(Ann, nobody)");
}

TEST(KeyedArchive, ChecksClasses) {
  EXPECT_EQ(ThroughArchive(PersonNamed("Joe"_qk), {}), "refused") << "nobody expects a Person";
  EXPECT_EQ(ThroughArchive(PersonNamed("Joe"_qk, "no array"_qk)), "refused");
  // The wrong value lies two levels down and must void the array as well, not just leave a gap in
  // it.
  EXPECT_EQ(ThroughArchive(ZvArray::with({PersonNamed("Joe"_qk, "no array"_qk)})), "refused");
  EXPECT_EQ(ThroughArchive(PersonNamed("Joe"_qk, QkUUID::random())), "not archived");
  const uint8_t damaged[] = {'b', 'p'};
  EXPECT_EQ(ZvKeyedUnarchiver::unarchivedObject(damaged), nullptr);
}

}  // namespace
