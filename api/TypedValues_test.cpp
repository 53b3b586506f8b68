// One value of each type goes through every function that sets and gets it.
#include <string>

#include "api/ClientTest.h"
#include "platform/files/FileSecurity.h"
#include "tamsket/Legacy.h"
#include "tests/SamplePictures.h"

// Stands outside the unnamed namespace so that lookup by argument type finds it from within the
// templates of EXPECT_EQ.
static bool operator==(const VKPoint& a, const VKPoint& b) {
  return a.v == b.v && a.h == b.h;
}

namespace {

// A setter and a getter of one type, for nodes or for lists.
template <class Set, class Get>
struct Pair {
  // Both types are deduced from the braces, as in `Pair{f, g}`. `Set` has to become a plain
  // function pointer, because RoundTrip takes its signature apart; `Get` may be anything callable,
  // such as a lambda.
  Set set;
  Get get;
};

// Check hands one value to RoundTrip once for each pair. RoundTrip makes a new target, sets the
// value, reads it back and compares, with Call filling in the trailing arguments that a function
// wants beyond those given.
class TypedValuesTest : public ClientTest {
 protected:
  // `value` is a number, a date or a point, an object, or text or bytes.
  template <class T, class... Pairs>
  void Check(VKProperty code, const T& value, const Pairs&... pairs) {
    (RoundTrip(code, value, pairs), ...);
  }

 private:
  // `Target` is deduced from the setter's first parameter, so the setter alone decides whether the
  // pair is tried on a node or on a list. The getter must take the same kind of target.
  template <class T, class Get, class Target, class... Rest>
  void RoundTrip(VKProperty code, const T& value,
                 const Pair<VKStatus (*)(Target, VKProperty, Rest...), Get>& pair) {
    SCOPED_TRACE(TQkURLInfo::PropertyToString(Property{code}).Str());
    // Each pair gets a target of its own, so what is read cannot stem from the setter of an
    // earlier pair. The empty `Target()` only picks the overload of MakeTarget.
    const auto target = MakeTarget(Target());
    // Text and bytes come as vectors, which have data(). Numbers, points and object pointers have
    // not, and take the other branch.
    if constexpr (requires { value.data(); }) {
      EXPECT_EQ(Call(pair.set, target.get(), code, value.size(), value.data()), kStatusOK);
      // One element more than was set, so a getter that gives too much shows up in `length`. For
      // the bytes {1, 0, 2} the room is 4, `length` must become 3, and the resize cuts the spare
      // element off before the comparison. Sizes count elements, not bytes.
      T read(value.size() + 1, {});
      size_t length = 0;
      EXPECT_EQ(Call(pair.get, target.get(), code, read.size(), &length, read.data()), kStatusOK);
      read.resize(length);
      EXPECT_TRUE(read == value);
    } else {
      EXPECT_EQ(Call(pair.set, target.get(), code, value), kStatusOK);
      // Starts as zero, while the numbers, dates and points under test are not zero, so a getter
      // that succeeds without writing fails the comparison.
      T read = {};
      EXPECT_EQ(Call(pair.get, target.get(), code, &read), kStatusOK);
      if constexpr (std::is_pointer_v<T>) {
        // Objects are compared by content, since the one read need not be the one that was set.
        // The reference that the getter gave is released here.
        EXPECT_TRUE(QkEqual(read, value));
        QkRelease(read);
      } else {
        EXPECT_EQ(read, value);
      }
    }
  }

  // Functions of nodes may end with a request, and with options.
  template <class Function, class... Args>
  static VKStatus Call(Function function, Args... args) {
    // Tries the shortest argument list first, then adds a null request, then a null request and
    // options. A function that fits none of the three does not compile.
    if constexpr (std::is_invocable_v<Function, Args...>) {
      return function(args...);
    } else if constexpr (std::is_invocable_v<Function, Args..., std::nullptr_t>) {
      return function(args..., nullptr);
    } else {
      return function(args..., nullptr, kNoOptions);
    }
  }

  // Counts up, so the files of one test are named "1", "2" and so on and no two pairs share a
  // file. The parameter only selects the overload.
  TRef<NodeRef> MakeTarget(NodeRef) { return FileHandle(std::to_string(++fFiles)); }
  // Owns a property list and offers get() like a TRef, so RoundTrip can treat both targets alike.
  // A copy would release the list twice; `return {}` builds it right in the caller's variable.
  struct List {
    PropertyListRef get() const { return fList; }
    ~List() { NodePropertyListRelease(fList); }
    const PropertyListRef fList = NodeNewPropertyList();
  };
  static List MakeTarget(PropertyListRef) { return {}; }

  int fFiles = 0;
};

// Codes that no record has, which a folder's store keeps as they are.
constexpr VKProperty kByteCode = VK_CODE('t', 'b', 'y', 't');
constexpr VKProperty kInt32Code = VK_CODE('t', 'i', '3', '2');
constexpr VKProperty kInt64Code = VK_CODE('t', 'i', '6', '4');
constexpr VKProperty kBytesCode = VK_CODE('t', 'd', 'a', 't');
constexpr VKProperty kPointCode = VK_CODE('t', 'p', 'n', 't');
constexpr VKProperty kArrayCode = VK_CODE('t', 'a', 'r', 'r');

// Fixes the number type, which stands in the middle of the arguments where Call could not add it.
// The test sets a number made from an int32_t and asks for SInt64 here, so the two must compare
// equal by value.
VKStatus CopyNumberOfNode(NodeRef node, VKProperty code, QkNumberRef* number) {
  return NodeCopyPropertyAsQkNumber(node, code, number, kQkNumberSInt64, nullptr, kNoOptions);
}
VKStatus CopyNumberInList(PropertyListRef list, VKProperty code, QkNumberRef* number) {
  return NodePropertyListCopyAsQkNumber(list, code, number, kQkNumberSInt64);
}

TEST_F(TypedValuesTest, WhatIsSetIsReadBack) {
  Check(prIsStationery, true, Pair{NodeSetPropertyAsBool, NodeGetPropertyAsBool},
        Pair{NodePropertyListSetAsBool, NodePropertyListGetAsBool});
  Check(prIsStationery, uint8_t{1}, Pair{NodeSetPropertyAsBoolean, NodeGetPropertyAsBoolean},
        Pair{NodePropertyListSetAsBoolean, NodePropertyListGetAsBoolean},
        Pair{SetNodePropertyAsBoolean, GetNodePropertyAsBoolean},
        Pair{SetListPropertyAsBoolean, GetListPropertyAsBoolean});
  // 200 is above 127: if it passed through a signed byte, it would come back as -56.
  Check(kByteCode, uint8_t{200}, Pair{NodeSetPropertyAsByte, NodeGetPropertyAsByte},
        Pair{NodePropertyListSetAsByte, NodePropertyListGetAsByte},
        Pair{SetNodePropertyAsByte, GetNodePropertyAsByte},
        Pair{SetListPropertyAsByte, GetListPropertyAsByte});
  Check(prLabel, int16_t{3}, Pair{NodeSetPropertyAsInt16, NodeGetPropertyAsInt16},
        Pair{NodePropertyListSetAsInt16, NodePropertyListGetAsInt16},
        Pair{SetNodePropertyAsInt16, GetNodePropertyAsInt16},
        Pair{SetListPropertyAsInt16, GetListPropertyAsInt16});
  // Negative and too large for 16 bits, so a lost sign or a cut to int16_t would show.
  Check(kInt32Code, int32_t{-100'000}, Pair{NodeSetPropertyAsInt32, NodeGetPropertyAsInt32},
        Pair{NodePropertyListSetAsInt32, NodePropertyListGetAsInt32},
        Pair{SetNodePropertyAsInt32, GetNodePropertyAsInt32},
        Pair{SetListPropertyAsInt32, GetListPropertyAsInt32});
  // The lower 32 bits of this value are all zero, so a cut to 32 bits would read 0.
  Check(kInt64Code, int64_t{1} << 40, Pair{NodeSetPropertyAsInt64, NodeGetPropertyAsInt64},
        Pair{NodePropertyListSetAsInt64, NodePropertyListGetAsInt64},
        Pair{SetNodePropertyAsInt64, GetNodePropertyAsInt64},
        Pair{SetListPropertyAsInt64, GetListPropertyAsInt64});
  Check(prType, uint32_t{VK_CODE('t', 'e', 'x', 't')},
        Pair{NodeSetPropertyAsOSType, NodeGetPropertyAsOSType},
        Pair{NodePropertyListSetAsOSType, NodePropertyListGetAsOSType},
        Pair{SetNodePropertyAsOSType, GetNodePropertyAsOSType},
        Pair{SetListPropertyAsOSType, GetListPropertyAsOSType});
  Check(prModificationDate, QkAbsoluteTime{1000},
        Pair{NodeSetPropertyAsQkAbsoluteTime, NodeGetPropertyAsQkAbsoluteTime},
        Pair{NodePropertyListSetAsQkAbsoluteTime, NodePropertyListGetAsQkAbsoluteTime});

  // The two coordinates differ in sign and size, so swapping them would be noticed.
  Check(kPointCode, VKPoint{-3, 400}, Pair{SetNodePropertyAsPoint, GetNodePropertyAsPoint});

  // Four UTF-16 units for three characters: 0xD83D and 0xDE00 are the surrogate pair of U+1F600.
  // The length read must be 4, whatever encoding the value passes through. One setter appears
  // twice because two getters read what it sets.
  Check(prWayfenComment, std::vector<uint16_t>{'a', 0xDF, 0xD83D, 0xDE00},
        Pair{NodeSetPropertyAsString, NodeGetPropertyAsString},
        Pair{NodePropertyListSetAsString, NodePropertyListGetAsString},
        Pair{SetNodePropertyAsStringNew, GetNodePropertyAsStringNew},
        Pair{SetNodePropertyAsStringNew, _GetNodePropertyAsStringNew},
        Pair{SetListPropertyAsStringNew, GetListPropertyAsStringNew});
  // The zero in the middle catches code that takes the bytes for a C string, which would end after
  // the first one.
  Check(kBytesCode, std::vector<uint8_t>{1, 0, 2},
        Pair{NodeSetPropertyAsData, NodeGetPropertyAsData},
        Pair{NodePropertyListSetAsData, NodePropertyListGetAsData},
        Pair{SetNodePropertyAsDataNew, GetNodePropertyAsDataNew},
        Pair{SetListPropertyAsDataNew, GetListPropertyAsDataNew});

  const TRef<IconRef> icon = SampleIcon("cat");
  // Asks twice and returns the second answer, given after Settle has let pending work finish. The
  // first icon must be released here, because RoundTrip releases only the one it receives.
  const auto getSecondIcon = [](NodeRef node, VKProperty code, IconRef* read) {
    EXPECT_EQ(GetNodePropertyAsIconRef(node, code, read, nullptr), kStatusOK);
    ReleaseIconRef(*read);
    Settle();
    return GetNodePropertyAsIconRef(node, code, read, nullptr);
  };
  Check(prIconRef, icon.get(), Pair{NodeSetPropertyAsIconRef, NodeGetPropertyAsIconRef},
        Pair{NodePropertyListSetAsIconRef, NodePropertyListGetAsIconRef},
        Pair{SetNodePropertyAsIconRef, getSecondIcon});
  const QkStringRef string = "text"_qk;
  Check(prWayfenComment, string, Pair{NodeSetPropertyAsQkString, NodeCopyPropertyAsQkString},
        Pair{NodePropertyListSetAsQkString, NodePropertyListCopyAsQkString});
  // The array is made from a C array of pointers; the address of the single `string` serves as one
  // of length 1.
  const TAutoRef array(QkArrayCreate(reinterpret_cast<const void* const*>(&string), 1));
  Check(kArrayCode, array.get(), Pair{NodeSetPropertyAsQkArray, NodeCopyPropertyAsQkArray},
        Pair{NodePropertyListSetAsQkArray, NodePropertyListCopyAsQkArray});
  const TAutoRef data(QkDataCreate("bytes", 5));
  Check(kBytesCode, data.get(), Pair{NodeSetPropertyAsQkData, NodeCopyPropertyAsQkData},
        Pair{NodePropertyListSetAsQkData, NodePropertyListCopyAsQkData});
  const TAutoRef date(QkDateCreate(1000));
  Check(prCreationDate, date.get(), Pair{NodeSetPropertyAsQkDate, NodeCopyPropertyAsQkDate});
  const int32_t seven = 7;
  const TAutoRef number(QkNumberCreate(kQkNumberSInt32, &seven));
  Check(kInt32Code, number.get(), Pair{NodeSetPropertyAsQkNumber, CopyNumberOfNode},
        Pair{NodePropertyListSetAsQkNumber, CopyNumberInList});
}

}  // namespace
