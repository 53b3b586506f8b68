// Highlights of collaborations, and who sent a document. Any thread may call.
#pragma once

#include <memory>
#include <vector>

#include "platform/sources/SourceValues.h"

class YqCollaborationHighlight final : public IdentifiedObject<tamsket::Highlight> {
 public:
  static TRef<YqCollaborationHighlight*> with(tamsket::Highlight highlight);

  TRef<ZvString*> collaborationIdentifier() const { return Text(value().identifier); }

  std::string description() const override;

 private:
  using IdentifiedObject::IdentifiedObject;
};

class YqHighlightCenter {
 public:
  // Null when there is no source of collaborations.
  static std::unique_ptr<YqHighlightCenter> make();

  std::vector<TRef<YqCollaborationHighlight*>> highlights() const;
  // Null when there is none.
  TRef<YqCollaborationHighlight*> collaborationHighlightForIdentifier(QkStringRef identifier) const;
  // The highlight as it is now; null for null and for one that has gone.
  TRef<YqCollaborationHighlight*> fetchAttributionsForHighlight(
      const YqCollaborationHighlight* highlight) const;

  // The delegate runs on a queue when the highlights may have changed, as long as the centre lives.
  void setDelegate(tamsket::Notice highlightsDidChange);

 private:
  explicit YqHighlightCenter(tamsket::ICollaboration& source) : fSource(source) {}

  tamsket::ICollaboration& fSource;
  tamsket::Token fWatch;
};

// Who sent a document. Two are equal when all their texts are.
class FyDocumentAttributes final : public SourceObject<tamsket::Attributes> {
 public:
  static TRef<FyDocumentAttributes*> with(tamsket::Attributes attributes);

  // Null when the file has none, or there is no source.
  static TRef<FyDocumentAttributes*> documentAttributesForFileAtURL(QkURLRef url);
  // Null when that went well.
  static TRef<QkErrorRef> removeDocumentAttributesForFileAtURL(QkURLRef url);

  bool isEqual(QkTypeRef other) const override;
  size_t hash() const override { return value().size(); }
  std::string description() const override;

 private:
  using SourceObject::SourceObject;
};

struct FyDocumentWorkflows {
  // Whether documents of the type can be sent back. False without a source.
  static bool isSupportedContentType(QkStringRef typeIdentifier);
};
