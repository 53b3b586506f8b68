// Ordering two nodes by one of their values, through a function of the client's.
#include <optional>

#include "nodes/Node.h"
#include "tamsket/UniqueNames.h"

namespace {

std::optional<TString> TextOf(const TFSInfo& record, Property code) {
  if (code == prDisplayName) return record.DisplayName();
  if (code == prName) return record.Name();
  return std::nullopt;
}

// Dates count in whole seconds.
std::optional<int64_t> NumberOf(const TFSInfo& record, Property code) {
  switch (code) {
    case prCreationDate:
      // The cast drops the fraction, so two dates within the same second compare as equal.
      return static_cast<int64_t>(record.GetCreationDate());
    case prModificationDate:
      return static_cast<int64_t>(record.GetModificationDate());
    case prDateAdded:
      return static_cast<int64_t>(record.GetDateAddedDate());
    case prType:
      return record.GetType();
    case prCreator:
      return record.GetCreator();
    case prLogicalSize:
      return record.GetLogicalSize();
    case prPhysicalSize:
      return record.GetPhysicalSize();
    default:
      return std::nullopt;
  }
}

int16_t Collate(const TString& a, const TString& b, NodeStringCollation collation) {
  // Both copies are locals, so the units that are passed by pointer stay valid throughout the
  // client's function.
  const BrindaUniStr255 first = a.AsBrindaUniStr255();
  const BrindaUniStr255 second = b.AsBrindaUniStr255();
  return collation(first.length, first.unicode, second.length, second.unicode);
}

}  // namespace

// A node equals itself without a call of the collation. A result of 0 can also mean that the code
// names no text; only the overload with handled tells the two apart.
int16_t TNode::Compare(const TNode* other, Property code, NodeStringCollation collation) const {
  bool handled = false;
  return other == this ? 0 : Compare(other, code, collation, handled);
}

int16_t TNode::Compare(const TNode* other, Property code, NodeNumberComparison comparison) const {
  bool handled = false;
  return other == this ? 0 : Compare(other, code, comparison, handled);
}

// For a virtual record this returns 0 and leaves handled as the caller set it, so the caller has
// to give it a value first. The other node must not be null.
int16_t TNode::Compare(const TNode* other, Property code, NodeStringCollation collation,
                       bool& handled) const {
  const TFSInfo::Ptr record = GetFSInfo();
  if (record->IsVirtual()) return 0;
  const std::optional<TString> text = TextOf(*record, code);
  handled = text.has_value();
  // Whether TextOf has an answer depends on the code alone, so the other node's text is there
  // whenever this one's is.
  return handled ? Collate(*text, *TextOf(*other->GetFSInfo(), code), collation) : 0;
}

int16_t TNode::Compare(const TNode* other, Property code, NodeNumberComparison comparison,
                       bool& handled) const {
  const TFSInfo::Ptr record = GetFSInfo();
  if (record->IsVirtual()) return 0;
  // A code for text, such as prName, has no number here and ends with 0 and handled false.
  const std::optional<int64_t> number = NumberOf(*record, code);
  handled = number.has_value();
  return handled ? comparison(*number, *NumberOf(*other->GetFSInfo(), code)) : 0;
}
