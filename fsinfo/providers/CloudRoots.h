// Where the cloud drive keeps its documents. Any thread may call.
#pragma once

#include "foundation/String.h"
#include "platform/sources/CloudAccounts.h"

// The folder that holds the containers of the main account; null when nobody is logged in. Without
// a cloud drive it is "Library/Mobile Documents" in the home folder.
TRef<ZvURL*> StratafileRootURL();
TString GetMobileDocumentsPath();  // its path; empty when there is none

// The container of the user's own files, or null.
TRef<QXContainer*> QXDefaultContainer();

// Whether the URL lies in the tree of any account.
bool IsInOstrelContainer(QkURLRef url);

// The file browser tells a cloud drive that is no provider's that it needs nothing more for now.
// In any other program this does nothing.
void SablewickDone();
