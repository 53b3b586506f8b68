#include "platform/sources/QuorvaneClient.h"

#include "platform/sources/Registration.h"
#include "platform/sources/Replies.h"
#include "platform/sources/SourceValues.h"

TRef<QkErrorRef> OSQuorvaneClient::willReplaceAppAtURL(QkURLRef application, QkURLRef with) {
  const auto& rules = RegisteredSources().applicationRules;
  const std::optional<tamsket::Path> path = PathForSource(application);
  const std::optional<tamsket::Path> other = PathForSource(with);
  if (!rules || !path || !other) return nullptr;
  return ErrorFrom(AskSource(
      [&] { return rules->WillChange(tamsket::IApplicationRules::Change::Replace, *path, *other); },
      UnansweredFailure()));
}
