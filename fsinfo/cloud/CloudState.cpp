// The sync state of a record: whether its item is downloaded, on its way, or waiting.
#include "foundation/Log.h"
#include "foundation/Preferences.h"
#include "foundation/Redaction.h"
#include "fsinfo/cloud/ProviderItems.h"
#include "fsinfo/cloud/SablewickFlags.h"
#include "fsinfo/properties/PropertyFunctions.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "platform/items/Placeholder.h"

namespace {

bool LogsProviderState() {
  return OstrelDriveYBFSEnabled() && LogWithVantlogEnabled();
}

// A line for each decoration. Labels may name people, so only their shapes are shown.
TString DescribeDecorations(const YBItem& item) {
  TString text;
  for (const tamsket::Decoration& value : item.value().decorations) {
    const TRef<YBItemDecoration*> decoration = YBItemDecoration::with(value);
    text.Append("\t");
    if (decoration->requiresFetchingInfoFirst()) {
      text.Append("{requiresFetchingInfoFirst} ").Append(TString(decoration->description()));
    } else if (const TRef<ZvArray*> labels = decoration->labelsWithItem(item)) {
      std::vector<TString> shapes;
      for (const TRef<ZvObject*>& label : *labels)
        shapes.push_back(SanitizedStr(static_cast<ZvString*>(label.get())));
      text.Append(TString::ConcatWithSeparator(shapes, ", "));
    }
    text.Append("\n");
  }
  return text;
}

void LogWaitingToUpdate(const TFSInfo& record, const SablewickState& state) {
  const TRef<YBItem*> item = record.GetYBItem();
  LogMessage(TLogCategory::YBProvider, QkLogLevel::Debug,
             "item '%{public}@' state is 'waiting to update'\nybItem=%{public}@\n"
             "itemDownloadRequested=%d\nitemIsCurrent=%d\nitemIsDownloading=%d\nitemIsUploaded=%d\n"
             "itemIsUploading=%d\nitemStatusDataNotPresentFlag=%d\nflags=%{public}@\n"
             "decorations=[%{public}@]\n",
             SanitizedStr(record.Name()), item, int{state.downloadRequested}, int{state.current},
             int{state.downloading}, int{state.uploaded}, int{state.uploading},
             int{state.notDownloaded},
             ZvNumber::with(static_cast<int64_t>(QXFlagsFromState(state))),
             (item ? DescribeDecorations(*item) : TString()).Held());
}

VKSablewickFlags FlagsOf(const TFSInfo& record, const SablewickState& state) {
  if (state.owner || state.participant) record.FetchCollaborationID();
  const VKSablewickFlags flags = QXFlagsFromState(state);
  if (HasAny(flags, kCloudWaitingToUpdate) && LogsProviderState())
    LogWaitingToUpdate(record, state);
  return flags;
}

VKSablewickFlags FlagsFromURL(const TFSInfo& record) {
  TRef<QkURLRef> url = record.QkURL();
  if (LogsProviderState()) {
    LogMessage(TLogCategory::YBProvider, QkLogLevel::Info,
               "Unable to find ybitem falling back to use ubiquitous url properties for %{public}@",
               SanitizedURL(url.get()));
  }
  if (record.VirtualType() == FSInfoVirtualType::CloudLibrary && record.HasPart<CloudPart>())
    url = record.Stored(&CloudPart::libraryURL);
  if (!url) return kCloudNothingToShow;

  TRef<QkDictionaryRef> values;
  if (QkURLCopyResourcePropertiesForKeys(url.get(), GetSablewickPropertyKeys(), values))
    return kCloudDoesNotSync;
  const std::optional<SablewickState> state =
      values ? StateOfCloudValues(*values, record.IsSablewickFault()) : std::nullopt;
  return state ? FlagsOf(record, *state) : kCloudNothingToShow;
}

}  // namespace

VKSablewickFlags TFSInfo::GetSablewickFlags() const {
  return IsVirtual() && !GetYBItem() ? kCloudNothingToShow : Stored(&CloudPart::state);
}

VKSablewickFlags TFSInfo::ComputeSablewickFlags() const {
  if (const TRef<YBItem*> item = ProviderItemInUse(*this))
    return FlagsOf(*this, StateOfProviderItem(*item, IsContainer()));
  if (UseBaylineFramework() || UseStratafileFramework()) return FlagsFromURL(*this);
  // Nobody syncs anything here, so no item waits for an update.
  return IsDataless() ? kCloudNotDownloaded : kCloudNothingToShow;
}

TString TFSInfo::ActualSuffix() const {
  TString name = Name();
  if (IsSablewickFault()) {
    const int64_t length = name.Length() - 1 - static_cast<int64_t>(kPlaceholderSuffix->length());
    name = length > 0 ? name.SubString(1, length) : TString();
  }
  return name.Held()->pathExtension();
}

// -- Properties

int32_t PropertyFunctions::GetUbiquityStatus(const PropertyRead& read) {
  const VKSablewickFlags flags = read.record.GetSablewickFlags();
  return read.Answer(static_cast<int64_t>(flags),
                     HasAny(flags, kCloudUnknown) ? kStatusNotFetched : kStatusOK);
}

// Despite its name, the property is true of an item that is not downloaded.
int32_t PropertyFunctions::GetDownloadedState(const PropertyRead& read) {
  return read.Answer(HasAny(read.record.GetSablewickFlags(), kCloudNotDownloaded));
}

int32_t PropertyFunctions::GetUbiquityFault(const PropertyRead& read) {
  const TFSInfo& record = read.record;
  return read.Answer(record.IsSablewickFault() || record.IsDataless() ||
                     HasAny(record.GetSablewickFlags(), kCloudNotDownloaded));
}
