#include "helper/Requests.h"

#include <algorithm>

using namespace HelperProtocol;

namespace {

// clang-format off
constexpr RequestKind kRequests[] = {
    {kCreateFolder,         nullptr,               Elevation::WhenRefused, CreateFolder},
    {kCreateAlias,          nullptr,               Elevation::WhenRefused, CreateAlias},

    {kDeleteItem.request,   kDeleteItem.reply,     Elevation::WhenRefused, DeleteItem},

    {kOperationSizing.request, kOperationSizing.reply, Elevation::Never,       SizeItem},
    {kChildCreateLock.request, kChildCreateLock.reply, Elevation::WhenRefused, CreatePlaceholder},
    {kRunCopyMove.request,     kRunCopyMove.reply,     Elevation::WhenRefused, CopyItem},
    {kSetRootMetadata.request, kSetRootMetadata.reply, Elevation::WhenRefused, SetRootMetadata},
};
// clang-format on

}  // namespace

const RequestKind* FindRequest(const std::string& name) {
  const auto* const found = std::ranges::find(kRequests, name, &RequestKind::name);
  return found == std::end(kRequests) ? nullptr : found;
}
