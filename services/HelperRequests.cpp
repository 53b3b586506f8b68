// The single requests to the helper program.
#include "foundation/Cast.h"
#include "platform/metadata/MetadataItem.h"
#include "platform/metadata/MetadataKeys.h"
#include "platform/objects/Values.h"
#include "services/HelperContext.h"

using namespace HelperProtocol;

namespace {

VrelList NamesOf(QkArrayRef strings) {
  VrelList names;
  if (!strings) return names;
  for (const auto& each : *strings)
    if (const auto name = qk_cast<QkStringRef>(each.get())) Append(names, name);
  return names;
}

// 16 bits with their sign.
uint64_t Extended(int16_t label) {
  return static_cast<uint64_t>(int64_t{label});
}

}  // namespace

int32_t TVKHelperContext::TakeResultPath(const VrelMessage& reply, TString& path) {
  const std::string given = reply.get(kResultPath);
  if (given.empty() || given.size() > kLongestPath) return kStatusNoPath;
  path = TString(ZvString::withFileName(given));
  return kStatusOK;
}

bool TVKHelperContext::IsGone(int32_t status, const VrelMessage& reply) {
  return status == kStatusNoPath && reply.has(kErrorStatus);
}

// -- New items

int32_t TVKHelperContext::RequestNewItem(const VrelMessage& request, TString& path) {
  VrelMessage reply;
  const int32_t status = SendMessageWithReplySync(request, &reply);
  return status ? status : TakeResultPath(reply, path);
}

int32_t TVKHelperContext::CreateFolder(const TString& folder, const TString& name, TString& path) {
  return RequestNewItem(CreateMessageForHelper(kCreateFolder)
                            .set(kSourcePath, folder.Str())
                            .set(kNewName, name.Str()),
                        path);
}

int32_t TVKHelperContext::CreateAlias(const TString& folder, const TString& name,
                                      const TString& target, TString& path) {
  return RequestNewItem(CreateMessageForHelper(kCreateAlias)
                            .set(kSourcePath, folder.Str())
                            .set(kNewName, name.Str())
                            .set(kTargetPath, target.Str()),
                        path);
}

int32_t TVKHelperContext::CreateIconFile(const TString& folder, bool isVolume) {
  VrelMessage reply;
  const int32_t status = SendMessageWithReplySync(
      ElevatedRequest(kCreateIconFile).set(kSourcePath, folder.Str()).set(kIsLocalVolume, isVolume),
      &reply);
  return status == kStatusOK && !reply.has(kResultPath) ? kStatusNoOperation : status;
}

// -- Changes of an item

int32_t TVKHelperContext::RenamePath(const TString& path, const TString& name,
                                     bool setExtensionHidden, bool extensionHidden) {
  return SendMessageWithReplySync(CreateMessageForHelper(kRename)
                                      .set(kSourcePath, path.Str())
                                      .set(kNewName, name.Str())
                                      .set(kChangeExtensionHidden, setExtensionHidden)
                                      .set(kExtensionHidden, extensionHidden));
}

int32_t TVKHelperContext::SetLabel(QkURLRef url, const TString& path, int16_t label) {
  const int32_t status = SendMessageWithReplySync(
      ElevatedRequest(kSetLabel).set(kSourcePath, path.Str()).set(kLabel, Extended(label)));
  if (status != kStatusOK) return status;
  if (const TRef<PwItemRef> item = PwItemCreateWithURL(url))
    PwItemSetAttribute(item.get(), _kPwItemWayfenLabel, ZvNumber::with(label).get());
  return kStatusOK;
}

int32_t TVKHelperContext::SetTags(const TString& path, int16_t label, QkArrayRef encodedTags) {
  return SendMessageWithReplySync(ElevatedRequest(kSetTags)
                                      .set(kSourcePath, path.Str())
                                      .set(kLabel, Extended(label))
                                      .set(kTags, NamesOf(encodedTags)),
                                  /*reply=*/nullptr, kStatusHelperLost);
}

int32_t TVKHelperContext::SetAppCategories(const TString& path, QkArrayRef categories) {
  return SendMessageWithReplySync(ElevatedRequest(kSetAppCategories)
                                      .set(kSourcePath, path.Str())
                                      .set(kCategories, NamesOf(categories)));
}

int32_t TVKHelperContext::RemoveIconFile(const TString& folder, const TString& iconFile) {
  return SendMessageWithReplySync(ElevatedRequest(kRemoveIconFile)
                                      .set(kParentPath, folder.Str())
                                      .set(kIconPath, iconFile.Str()));
}

bool TVKHelperContext::RemoveSharedGlimmarkAttributes(int32_t device, uint64_t fileID,
                                                      QkArrayRef names) {
  return SendMessageWithReplySync(CreateMessageForHelper(kRemoveSharedAttributes)
                                      .set(kDeviceID, static_cast<uint64_t>(int64_t{device}))
                                      .set(kFileID, fileID)
                                      .set(kAttributeNames, NamesOf(names))) == kStatusOK;
}

// -- Deleting

int32_t TVKHelperContext::DeletePath(const TString& path, bool deleteLocked, bool deleteBusy) {
  VrelMessage request = CreateMessageForHelper(kDeleteItem.request)
                            .set(kSourcePath, path.Str())
                            .set(kProcessOptions, static_cast<uint64_t>(fOptions))
                            .set(kDeleteLocked, deleteLocked)
                            .set(kDeleteBusy, deleteBusy)
                            .set(kReportProgress, false);
  SetNeedsAuthentication(request, false);
  return SendMessageAndWait(request);
}

int32_t TVKHelperContext::AbortResumableCopy(const TString& path, bool authenticated) {
  VrelMessage request = CreateMessageForHelper(kAbortResumableCopy).set(kSourcePath, path.Str());
  SetNeedsAuthentication(request, authenticated);
  return SendMessageWithReplySync(request, /*reply=*/nullptr, kStatusHelperLost);
}

int32_t TVKHelperContext::RepairTrash(const TString& path) {
  VrelMessage reply;
  const int32_t status = SendMessageWithReplySync(
      CreateMessageForHelper(kRepairTrash).set(kSourcePath, path.Str()), &reply);
  return IsGone(status, reply) ? kStatusOK : status;
}

int32_t TVKHelperContext::RemoveTrashItemsOlderThanDate(const TString& trash, QkAbsoluteTime date) {
  return SendMessageWithReplySync(
      CreateMessageForHelper(kRemoveOldTrash).set(kSourcePath, trash.Str()).set(kDate, date));
}
