// Writing alias files.
#include "foundation/StatusTranslation.h"
#include "fsinfo/FSInfo.h"
#include "fsinfo/WayfenUpdate.h"
#include "fsinfo/changes/RecordRoute.h"
#include "fsinfo/icons/IconOptions.h"
#include "platform/icons/Icon.h"
#include "platform/items/AliasFile.h"
#include "platform/network/BrowserNode.h"

namespace {

// A path without symlinks. Null when the record's item is gone.
TRef<QkURLRef> RealURLOf(const TFSInfo& record) {
  const TRef<QkURLRef> url = record.IsVirtual() ? record.MakeURL() : nullptr;
  const TRef<QkURLRef> reference =
      url ? QkURLCreateFileReferenceURL(url.get()) : record.CreateQkURLRef();
  return reference ? QkURLCreateFilePathURL(reference.get()) : nullptr;
}

int32_t WriteBookmark(QkURLRef target, QkURLRef alias, const ReachedItem& file) {
  TRef<ZvData*> bookmark;
  if (QkURLCreateBookmarkData(target, alias, bookmark)) return kStatusNoPath;
  // Through the descriptor of its folder, since the alias's path may lead elsewhere by now.
  const std::string path = Files::DescriptorPath(file.folder.descriptor()) + "/" + file.name;
  const TRef<ZvURL*> held =
      ZvURL::fileURL(ZvString::withFileName(path).get(), /*isDirectory=*/false);
  return TranslateQkError(QkURLWriteBookmarkDataToFile(bookmark.get(), held.get()).get());
}

// No file tells the icon of a server, so its alias keeps a copy.
int32_t MarkAsAliasOfServer(TFSInfo& alias, const TFSInfo& server) {
  TRef<IconRef> icon;
  bool changed = false;
  server.CopyIconRef(kIconOfBusyItem, icon, changed);
  const bool hasIcon = icon && alias.SetCustomIcon(*icon, /*elevated=*/false) == kStatusOK;
  return UpdateWayfenInfo(alias, [&](WayfenInfo& info) {
    const WayfenInfo first = WayfenInfoWith("alis"_4cc, "HLVX"_4cc);
    std::copy_n(first.begin(), first.size() / 2, info.begin());  // the extended half stays
    SetWayfenFlags(info, hasIcon ? kWayfenIsAlias | kWayfenHasCustomIcon : kWayfenIsAlias);
  });
}

int32_t WriteAlias(const TFSInfo& file, const TFSInfo& target, QkURLRef targetURL,
                   TFSInfo::Ptr& alias) {
  ReachedItem item;
  const TRef<QkURLRef> url = ReachItemOf(file, item) == kStatusOK ? RealURLOf(file) : nullptr;
  if (!url) return kStatusNoPath;
  if (const int32_t status = WriteBookmark(targetURL, url.get(), item)) return status;

  // Each step changes what a record of the file says, so it is read again after each.
  const std::string path = file.Path().Str();
  const auto written = std::make_shared<TFSInfo>();
  if (target.GetHqNode()) {
    if (const int32_t status = written->Initialize(path.c_str())) return status;
    if (const int32_t status = MarkAsAliasOfServer(*written, target)) return status;
  }
  if (const int32_t status = written->Initialize(path.c_str())) return status;
  alias = written;
  return kStatusOK;
}

}  // namespace

int32_t TFSInfo::SetAlias(const TFSInfo* target, const TString* name, INameSource* names,
                          Ptr& alias) const {
  if (!target || ((name || !IsAlias()) && !IsContainer())) return kStatusNoValue;
  const HqNodeRef server = target->GetHqNode();
  const TRef<QkURLRef> targetURL = server ? HqNodeCopyURL(server) : RealURLOf(*target);
  if (!targetURL) return kStatusNoPath;
  if (!name) return WriteAlias(*this, *target, targetURL.get(), alias);

  Ptr file;
  if (const int32_t status = CreateFile(*name, names, NewFile(), file)) return status;
  const int32_t status = WriteAlias(*file, *target, targetURL.get(), alias);
  if (status != kStatusOK) file->Delete(/*deleteLocked=*/false, /*deleteBusy=*/false);
  return status;
}
