/*
 * Asks the platform's account and container classes where the cloud drive keeps its documents.
 * StratafileRootURL chooses between the main account and a fixed folder in the home, and
 * GetMobileDocumentsPath builds on its answer. No result is stored here, so each call asks anew.
 */
#include "fsinfo/providers/CloudRoots.h"

#include "foundation/Log.h"
#include "foundation/Preferences.h"
#include "fsaccess/items/CloudDrive.h"
#include "platform/objects/ErrorNumbers.h"
#include "platform/sources/CloudURLs.h"
#include "platform/system/Class.h"
#include "platform/system/HomeDirectory.h"

TRef<ZvURL*> StratafileRootURL() {
  // The class is looked up by name at run time, and without it no account is asked: a home of
  // /home/u gives /home/u/Library/Mobile Documents.
  if (!ZvClassFromString("QXContainer")) {
    const TString path = TString(ZvHomeDirectory()) + "/Library/Mobile Documents";
    return ZvURL::fileURL(path.Held(), /*isDirectory=*/true);
  }
  const TRef<QXAccountDescriptor*> account = QXAccountDescriptor::mainAccountDescriptor();
  TRef<ZvURL*> root = account ? account->rootURL() : nullptr;
  // A missing account and an account without a root both end here and return null.
  if (!root && LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::General, QkLogLevel::Error, "QXGetStratafileRootURL failed: %@",
               ZvError::with(ZvPOSIXErrorDomain, kENOENT));
  }
  return root;
}

TString GetMobileDocumentsPath() {
  const TRef<ZvURL*> root = StratafileRootURL();
  return root ? TString(root->path()) : TString();
}

TRef<QXContainer*> QXDefaultContainer() {
  const TRef<ZvDictionary*> containers = QXContainer::allContainersByContainerID();
  return static_cast<QXContainer*>(containers->objectForKey(QXDefaultContainerID));
}

bool IsInOstrelContainer(QkURLRef url) {
  return qx_isInMobileDocuments(url);
}

void SablewickDone() {
  if (IsRunningInWayfen() && !OstrelDriveYBFSEnabled()) QXDaemonConnectionInvalidate();
}
