#include "platform/sources/QuorvaneClient.h"

#include "platform/sources/Registration.h"
#include "platform/sources/Replies.h"
#include "platform/sources/SourceValues.h"

namespace {

using Change = tamsket::IApplicationRules::Change;

TRef<QkErrorRef> Tell(Change change, QkURLRef application, const tamsket::Path& other) {
  const auto& rules = RegisteredSources().applicationRules;
  const std::optional<tamsket::Path> path = PathForSource(application);
  if (!rules || !path) return nullptr;
  return ErrorFrom(
      AskSource([&] { return rules->WillChange(change, *path, other); }, UnansweredFailure()));
}

}  // namespace

TRef<QkErrorRef> OSQuorvaneClient::willDeleteAppAtURL(QkURLRef application) {
  return Tell(Change::Delete, application, {});
}

TRef<QkErrorRef> OSQuorvaneClient::willReplaceAppAtURL(QkURLRef application, QkURLRef with) {
  const std::optional<tamsket::Path> other = PathForSource(with);
  return other ? Tell(Change::Replace, application, *other) : nullptr;
}
