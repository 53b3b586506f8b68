// Applications, the folders that the system protects, and texts that name an item.
#include <algorithm>

#include "foundation/Cast.h"
#include "foundation/Log.h"
#include "foundation/PathName.h"
#include "foundation/StatusTranslation.h"
#include "foundation/SwitchThreadToUser.h"
#include "fsaccess/items/URLInfo.h"
#include "platform/files/Processes.h"
#include "platform/system/Bundle.h"
#include "platform/system/SpecialFolders.h"
#include "tamsket/Status.h"

namespace {

// Compared with the whole path and byte for byte, so "/Applications/Vistane.app" matches while a
// copy in another folder or a path inside the bundle does not.
constexpr std::string_view kSystemApplications[] = {
    "/System/Volumes/Preboot/Vaultlets/App/System/Applications/Vistane.app",
    "/Applications/Vistane.app",
    "/Applications/Utilities/Remarkit.app",
};

template <class T>
T ValueIn(QkDictionaryRef dictionary, QkStringRef key) {
  // A null dictionary gives null, so lookups can be chained. When the application has no
  // parameters, the template's identifier comes out missing and is refused below.
  return dictionary ? qk_cast<T>(dictionary->objectForKey(key)) : nullptr;
}

template <class... Args>
void LogAboutContainer(QkLogLevel level, const char* format, const Args&... arguments) {
  if (LogWithVantlogEnabled()) LogMessage(TLogCategory::CopyEngine, level, format, arguments...);
}

}  // namespace

// -- Applications

bool TQkURLInfo::IsSystemApp(const TString& path) {
  return std::ranges::count(kSystemApplications, path.Utf8()) > 0;
}

bool TQkURLInfo::IsBusyApplication() {
  return IsApplication() && IsApplicationRunning(PathAsCStr());
}

// There is no registry of applications to tell, and what it would answer does not matter.
int32_t TQkURLInfo::XjRegister() {
  return fURL ? 0 : kStatusNoItem;
}

TRef<QkStringRef> TQkURLInfo::ContainerURLForTemplateApplication() {
  if (!IsApplication()) return nullptr;
  const TRef<QkDictionaryRef> information = QkBundleCopyInfoDictionaryForURL(URL());
  // An absent key yields null, which is not the true constant, so ordinary applications leave
  // here.
  if (ValueIn<QkBooleanRef>(information.get(), "XjTemplateApplication"_qk) != kQkBooleanTrue)
    return nullptr;
  const auto parameters =
      ValueIn<QkDictionaryRef>(information.get(), "XjTemplateApplicationParameters"_qk);
  // Each identifier becomes one component of the path below, so only a plain item name will do.
  // With "own/.." or an empty identifier the path would name the folder that holds the containers
  // of all applications made from this template.
  const TString ofTemplate = ValueIn<QkStringRef>(parameters, "QkBundleIdentifier"_qk);
  const TString own = ValueIn<QkStringRef>(information.get(), "QkBundleIdentifier"_qk);
  // The application says these of itself, and the folder that they name is going to be deleted.
  if (!Files::IsItemName(ofTemplate.Utf8()) || !Files::IsItemName(own.Utf8())) return nullptr;

  const TRef<ZvURL*> library =
      ZvURLForDirectory(ZvSearchPathDirectory::Library, ZvUserLibraryDomainMask, IfMissing::Fail);
  if (!library) return nullptr;
  // For the template "host" and the application "own" this gives
  // Containers/host/Data/Library/Containers/own below the user's Library.
  const TString inLibrary = TString("Containers/") + ofTemplate + "/Data/Library/Containers/" + own;
  return AppendPath(library->path(), inLibrary).Held();
}

int32_t TQkURLInfo::DeleteContainerForTemplateApplication(QkStringRef path) {
  // Null is the answer for an application without such a container, so the result of
  // ContainerURLForTemplateApplication can be passed on unchecked.
  if (!path) return 0;
  const TRef<ZvString*> name = path->lastPathComponent();
  LogAboutContainer(QkLogLevel::Default, "Found container for deletion with template app %@", name);
  TQkURLInfo container;
  // A container that cannot be bound counts as nothing to delete, and the caller gets 0.
  if (container.Initialize(path->utf8().data()) != 0) {
    LogAboutContainer(QkLogLevel::Error, "No container found for template app %@", name);
    return 0;
  }
  LogAboutContainer(QkLogLevel::Default, "Removing template application container at %@", name);
  // Locks stay in force and open files are not unlinked by force, so either can make this fail.
  // The status then goes back to the caller.
  const int32_t status = container.DeleteDeep(false, false);
  if (status != 0) {
    LogAboutContainer(QkLogLevel::Error, "Container removal failed with %d for %@", status, name);
  } else {
    LogAboutContainer(QkLogLevel::Info, "Container removal success for %@", name);
  }
  return status;
}

// -- Special folders

bool TQkURLInfo::IsFolderProtected() {
  return IsAnyUserSpecialFolder() || (IsApplication() && IsSystemApp(Path()));
}

// No thread can act for another user, so only this user's folders are known.
bool TQkURLInfo::IsAnyUserSpecialFolder() {
  const StSwitchThreadToUser asUser(true);
  // A symbolic link to a protected folder is not a directory itself and gets no protection, so the
  // link can still be removed.
  return IsDirectory() && _QkURLIsProtectedDirectory(URL());
}

int32_t TQkURLInfo::FindFolder(int16_t vRefNum, uint32_t folderType, bool create, Ptr& folder) {
  TRef<ZvURL*> url;
  if (const ErrorNumber error =
          FSFindFolder(vRefNum, folderType, create ? IfMissing::Make : IfMissing::Fail, url))
    return TranslatePOSIXError(error, nullptr);
  // A record that the caller passes in is bound again in place, so everyone who shares the pointer
  // sees the new folder.
  if (!folder) folder = std::make_shared<TQkURLInfo>();
  return folder->Initialize(url.get(), true, true);
}

// -- Texts

QkBundleRef TQkURLInfo::TamsketBundle() {
  return QkBundle::own();
}

TString TQkURLInfo::LocalizedStringWithFileName(QkStringRef key, QkURLRef url) {
  const TString format = TamsketBundle()->localizedString(key);
  // The name goes in as an argument and never becomes part of the format, so a percent sign in it
  // stays as it is.
  return ZvString::withFileName(
      FormatText(format.Utf8(), {StringProperty(url, kQkURLLocalizedNameKey)}));
}
