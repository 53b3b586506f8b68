/*
 * Maps the name of a request to the function that carries it out, in one constant table. The
 * service looks up each message here, then uses the row to choose the reply, to decide about
 * elevation and to run the job. Rows without a late reply are answered with the request's own
 * reply message. For a row marked Never, a refusal goes straight back to the client, and an
 * elevated helper turns the request down with kStatusNotPermitted before running it.
 */
#include "helper/Requests.h"

#include <algorithm>

using namespace HelperProtocol;
using enum Elevation;

namespace {

// clang-format off
constexpr RequestKind kRequests[] = {
    {kSetLabel,                    nullptr,                    WhenRefused, SetLabel},
    {kSetTags,                     nullptr,                    WhenRefused, SetTags},
    {kSetAppCategories,            nullptr,                    WhenRefused, SetAppCategories},
    {kRemoveSharedAttributes,      nullptr,                    Never,       RemoveSharedAttributes},
    {kCreateIconFile,              nullptr,                    WhenRefused, CreateIconFile},
    {kRemoveIconFile,              nullptr,                    WhenRefused, RemoveIconFile},
    {kCreateFolder,                nullptr,                    WhenRefused, CreateFolder},
    {kCreateAlias,                 nullptr,                    WhenRefused, CreateAlias},
    {kRename,                      nullptr,                    WhenRefused, Rename},
    {kMoveAndRename,               nullptr,                    WhenRefused, MoveAndRename},
    {kRepairTrash,                 nullptr,                    Never,       RepairTrash},
    {kRemoveOldTrash,              nullptr,                    Never,       RemoveOldTrash},
    {kAbortResumableCopy,          nullptr,                    WhenRefused, AbortResumableCopy},

    {kDeleteItem.request,          kDeleteItem.reply,          WhenRefused, DeleteItem},
    {kRunTrash.request,            kRunTrash.reply,            WhenRefused, EmptyTrash},
    {kDeleteBackup.request,        kDeleteBackup.reply,        Never,       DeleteBackup},
    {kSetChildPermissions.request, kSetChildPermissions.reply, WhenRefused, SetChildPermissions},

    {kOperationSizing.request,     kOperationSizing.reply,     Never,       SizeItem},
    {kChildCreateLock.request,     kChildCreateLock.reply,     WhenRefused, CreatePlaceholder},
    {kRunCopyMove.request,         kRunCopyMove.reply,         WhenRefused, CopyItem},
    {kSetRootMetadata.request,     kSetRootMetadata.reply,     WhenRefused, SetRootMetadata},
};
// clang-format on

}  // namespace

// The handshake has no row, so it yields null like an unknown name, and the caller has to tell the
// two apart. The result points into the table and stays valid as long as the program runs.
const RequestKind* FindRequest(const std::string& name) {
  // The names in the table are C strings, but comparing them with a std::string compares the text,
  // not the addresses.
  const auto* const found = std::ranges::find(kRequests, name, &RequestKind::name);
  return found == std::end(kRequests) ? nullptr : found;
}
