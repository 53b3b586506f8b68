/*
 * Puts the deletion, move or replacement of an application to the registered rules, as a question
 * beforehand through Ask or as an announcement through Tell. Both turn URLs into paths first.
 * Where there are no rules or a URL gives no path, nothing is asked or told, and the caller may go
 * on.
 */
#include "platform/sources/QuorvaneClient.h"

#include "platform/sources/Registration.h"
#include "platform/sources/Replies.h"
#include "platform/sources/SourceValues.h"

namespace {

using Change = tamsket::IApplicationRules::Change;

using Answer = OSQuorvaneClient::Answer;

// A missing other path means that the second URL gave none, which allows the change without
// asking.
Answer Ask(Change change, QkURLRef application, const std::optional<tamsket::Path>& other) {
  using Rules = tamsket::IApplicationRules;
  const auto& rules = RegisteredSources().applicationRules;
  const std::optional<tamsket::Path> path = PathForSource(application);
  if (!rules || !path || !other) return Answer::Allowed;
  // Rules that do not answer have not allowed it.
  switch (AskSource([&] { return rules->MayChange(change, *path, *other); }, Rules::kRefuse)) {
    case Rules::kAskTheUser:
      return Answer::AskTheUser;
    case Rules::kRefuse:
      return Answer::Refused;
    default:
      return Answer::Allowed;
  }
}

TRef<QkErrorRef> Tell(Change change, QkURLRef application, const tamsket::Path& other) {
  const auto& rules = RegisteredSources().applicationRules;
  const std::optional<tamsket::Path> path = PathForSource(application);
  if (!rules || !path) return nullptr;
  // Rules that do not answer count as a failure, so the caller gets an error and not null.
  return ErrorFrom(
      AskSource([&] { return rules->WillChange(change, *path, other); }, UnansweredFailure()));
}

}  // namespace

Answer OSQuorvaneClient::shouldDeleteAppAtURL(QkURLRef application) {
  // The path is empty but present. A missing one would make Ask return Allowed before it reached
  // the rules.
  return Ask(Change::Delete, application, tamsket::Path());
}

Answer OSQuorvaneClient::shouldMoveAppAtURL(QkURLRef application, QkURLRef to) {
  return Ask(Change::Move, application, PathForSource(to));
}

Answer OSQuorvaneClient::shouldReplaceAppAtURL(QkURLRef application, QkURLRef with) {
  return Ask(Change::Replace, application, PathForSource(with));
}

TRef<QkErrorRef> OSQuorvaneClient::willDeleteAppAtURL(QkURLRef application) {
  return Tell(Change::Delete, application, {});
}

TRef<QkErrorRef> OSQuorvaneClient::willReplaceAppAtURL(QkURLRef application, QkURLRef with) {
  const std::optional<tamsket::Path> other = PathForSource(with);
  // Without a path for the replacement the rules are not told, and null reports no error.
  return other ? Tell(Change::Replace, application, *other) : nullptr;
}
