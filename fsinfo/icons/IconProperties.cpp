// The getters and the setter of the icon properties.
#include <vector>

#include "foundation/Log.h"
#include "foundation/Redaction.h"
#include "foundation/StatusText.h"
#include "fsinfo/lists/FileListItem.h"
#include "fsinfo/lists/NWNode.h"
#include "fsinfo/properties/PropertyFunctions.h"
#include "platform/icons/VyIcon.h"

namespace {

// An empty blob gives null, which removes the custom icon.
int32_t FamilyDataOfBlob(const TPropertyReference& value, TRef<QkDataRef>& family) {
  // The value is read twice, first for its length and then into a buffer of that size. With 300
  // bytes, the first call sets length to 300 and the second fills a vector of 300. The family owns
  // that vector, so the caller's memory is not needed afterwards.
  Blob blob;
  value.AsBlob(blob, /*grow=*/{});  // without a buffer, this only tells the length
  if (blob.length == 0) return kStatusOK;

  std::vector<uint8_t> bytes(blob.length);
  blob = {.capacity = blob.length, .buffer = bytes.data()};
  const int32_t status = value.AsBlob(blob, /*grow=*/{});
  if (status == kStatusOK) family = ZvData::with(std::move(bytes));
  return status;
}

// Takes an icon or a blob with the bytes of a family; other types are refused. A null icon is an
// error and not a removal, which only an empty blob asks for.
int32_t SetIconToValue(const PropertyWrite& write) {
  const bool elevated = HasAny(write.options, kElevated);
  if (write.value.DataType() == RulesOf(PropertyKind::Icon).dataType) {
    const IconRef icon = write.value.As<IconRef>().value;
    return icon ? write.record.SetCustomIcon(*icon, elevated) : kStatusBadParameter;
  }
  if (write.value.DataType() != RulesOf(PropertyKind::Blob).dataType) return kStatusWrongType;
  TRef<QkDataRef> family;
  if (const int32_t status = FamilyDataOfBlob(write.value, family)) return status;
  return write.record.SetCustomIcon(std::move(family), elevated);
}

}  // namespace

int32_t PropertyFunctions::GetIconRef(const PropertyRead& read) {
  TRef<IconRef> icon;
  const int32_t status = read.record.CopyIconRef(read.options, icon, read.changed);
  return read.Answer(icon, status);
}

int32_t PropertyFunctions::GetSidebarIconRef(const PropertyRead& read) {
  // The icons of a node and of a list item come without word of a change, so the answer is preset.
  // GetIconRef hands the same field on to CopyIconRef.
  read.changed = false;
  if (const std::shared_ptr<TNWNode> node = read.record.GetNWNode())
    return read.Answer(node->CopySidebarIconRef());
  if (const std::shared_ptr<TFileListItem> item = read.record.GetFileListItem())
    return read.Answer(item->CopyIconRef());
  return GetIconRef(read);
}

int32_t PropertyFunctions::GetVyIcon(const PropertyRead& read) {
  // FetchVyIcon prefers the stored icon and does not tell whether it differs from an earlier one.
  read.changed = false;
  return read.Answer(read.record.FetchVyIcon());
}

int32_t PropertyFunctions::GetXqSymbol(const PropertyRead& read) {
  return read.Answer(read.record.FetchXqSymbol());
}

int32_t PropertyFunctions::SetIconRef(const PropertyWrite& write) {
  // A failure is logged here once for all kinds of values, and the status still goes back to the
  // caller unchanged.
  const int32_t status = SetIconToValue(write);
  if (status != kStatusOK && LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::General, QkLogLevel::Error,
               "Failed to set custom icon on %{public}@. status: %{public}s",
               SanitizedURL(write.record.QkURL().get()), HalvexStrError(status));
  }
  return status;
}
