/*
 * Puts questions about collaboration highlights and about the sender of a document to the
 * registered collaboration source, and wraps its plain values in objects. A highlight centre takes
 * the source once, when it is made, while the document calls look it up each time. Nothing is
 * cached, so each call asks again. Without a source the answers are null or false, but a removal
 * gives an error, since null would mean success.
 */
#include "platform/sources/Collaboration.h"

#include "platform/items/URLFacts.h"
#include "platform/sources/Registration.h"
#include "platform/sources/Replies.h"

namespace {

std::vector<tamsket::Highlight> HighlightsOf(tamsket::ICollaboration& source) {
  return AskSource([&] { return source.Highlights(); });
}

}  // namespace

TRef<YqCollaborationHighlight*> YqCollaborationHighlight::with(tamsket::Highlight highlight) {
  return TAutoRef(new YqCollaborationHighlight(std::move(highlight)));
}

std::string YqCollaborationHighlight::description() const {
  return DescriptionByDigest("YqCollaborationHighlight", value().identifier);
}

std::unique_ptr<YqHighlightCenter> YqHighlightCenter::make() {
  const auto& source = RegisteredSources().collaboration;
  // The constructor is private, which rules out std::make_unique. The centre keeps a reference to
  // the source, so the source has to outlive it.
  return std::unique_ptr<YqHighlightCenter>(source ? new YqHighlightCenter(*source) : nullptr);
}

std::vector<TRef<YqCollaborationHighlight*>> YqHighlightCenter::highlights() const {
  std::vector<TRef<YqCollaborationHighlight*>> all;
  // The loop owns the returned vector, so its elements can be moved from.
  for (tamsket::Highlight& highlight : HighlightsOf(fSource))
    all.push_back(YqCollaborationHighlight::with(std::move(highlight)));
  return all;
}

TRef<YqCollaborationHighlight*> YqHighlightCenter::collaborationHighlightForIdentifier(
    QkStringRef identifier) const {
  if (!identifier) return nullptr;
  // A linear search through a fresh list; if two highlights share an identifier, the first is
  // returned.
  for (tamsket::Highlight& highlight : HighlightsOf(fSource)) {
    if (highlight.identifier == identifier->utf8())
      return YqCollaborationHighlight::with(std::move(highlight));
  }
  return nullptr;
}

TRef<YqCollaborationHighlight*> YqHighlightCenter::fetchAttributionsForHighlight(
    const YqCollaborationHighlight* highlight) const {
  if (!highlight) return nullptr;
  // Just the identifier of the given highlight is used, so its other values may be out of date.
  return collaborationHighlightForIdentifier(highlight->collaborationIdentifier().get());
}

void YqHighlightCenter::setDelegate(tamsket::Notice highlightsDidChange) {
  // The new watch begins before the assignment replaces the token of an earlier delegate.
  fWatch = RelayNotices([this](tamsket::Notice notice) { return fSource.Watch(std::move(notice)); },
                        std::move(highlightsDidChange));
}

TRef<FyDocumentAttributes*> FyDocumentAttributes::with(tamsket::Attributes attributes) {
  return TAutoRef(new FyDocumentAttributes(std::move(attributes)));
}

TRef<FyDocumentAttributes*> FyDocumentAttributes::documentAttributesForFileAtURL(QkURLRef url) {
  const auto& source = RegisteredSources().collaboration;
  // Without a source the path stays empty too, so the one check below covers both and the source
  // may then be dereferenced.
  const std::optional<tamsket::Path> path = source ? PathForSource(url) : std::nullopt;
  if (!path) return nullptr;
  std::optional<tamsket::Attributes> attributes =
      AskSource([&] { return source->OriginatorOf(*path); });
  return attributes ? with(std::move(*attributes)) : nullptr;
}

TRef<QkErrorRef> FyDocumentAttributes::removeDocumentAttributesForFileAtURL(QkURLRef url) {
  const auto& source = RegisteredSources().collaboration;
  if (!source) return ErrorAbout(url, kENOTSUP);
  const std::optional<tamsket::Path> path = PathForSource(url);
  if (!path) return ErrorAbout(url, kEINVAL);
  // The second argument is the answer when the source gives none. It makes silence an error, where
  // an empty failure would be reported as a successful removal.
  return ErrorFrom(AskSource([&] { return source->RemoveOriginator(*path); }, UnansweredFailure()));
}

bool FyDocumentAttributes::isEqual(QkTypeRef other) const {
  // An object of another type has no value here and is unequal. Equal attributes also have equal
  // sizes, which keeps this in step with hash().
  const tamsket::Attributes* const attributes = ValueOf(other);
  return attributes && *attributes == value();
}

std::string FyDocumentAttributes::description() const {
  return "<FyDocumentAttributes>";
}

bool FyDocumentWorkflows::isSupportedContentType(QkStringRef typeIdentifier) {
  const auto& source = RegisteredSources().collaboration;
  // The order matters: the source and the identifier are tested before the call that dereferences
  // them.
  return source && typeIdentifier &&
         AskSource([&] { return source->SupportsOriginator(std::string(typeIdentifier->utf8())); });
}
