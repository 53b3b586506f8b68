#include "helper/Requests.h"

#include <algorithm>

using namespace HelperProtocol;

namespace {

// clang-format off
constexpr RequestKind kRequests[] = {
    {kCreateFolder,         nullptr,               Elevation::WhenRefused, CreateFolder},
    {kCreateAlias,          nullptr,               Elevation::WhenRefused, CreateAlias},

    {kDeleteItem.request,   kDeleteItem.reply,     Elevation::WhenRefused, DeleteItem},
};
// clang-format on

}  // namespace

const RequestKind* FindRequest(const std::string& name) {
  const auto* const found = std::ranges::find(kRequests, name, &RequestKind::name);
  return found == std::end(kRequests) ? nullptr : found;
}
