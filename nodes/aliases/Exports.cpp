// The forms in which a node's item leaves the graph, and the way back from a bookmark.
#include "foundation/StatusTranslation.h"
#include "nodes/Node.h"
#include "platform/items/Bookmark.h"
#include "tamsket/Descriptor.h"

int32_t TNode::CopyBookmarkDataTo(TRef<QkDataRef>& out, OpaqueNodeRequest* request) {
  const TFSInfo::Ptr record = GetFSInfo();
  if (record->IsVirtual()) return kStatusNoValue;
  if (!request) return record->CopyBookmarkDataTo(out);
  RequestTask(kTaskFetchBookmarkData, prNullProperty, {}, request, kNoOptions);
  return kStatusOK;
}

int32_t TNode::CopyClippingData(uint32_t& fileType, TRef<QkDictionaryRef>& out,
                                OpaqueNodeRequest* request) {
  const TFSInfo::Ptr record = GetFSInfo();
  if (record->IsVirtual() || !IsDeferredForSymlink(this, &TFSInfo::IsClipping))
    return kStatusNotClipping;
  if (request) {
    RequestTask(kTaskFetchClippingData, prNullProperty, {}, request, kNoOptions);
    return kStatusOK;
  }
  fileType = record->GetType();
  return record->CopyClippingDataFromFile(out);
}

// The options would allow asking the user and forbid mounting. Resolving a bookmark does neither.
int32_t TNode::GetNodeFromBookmarkData(QkDataRef data, TNodePtr& out,
                                       NodeRequestOptions /*options*/) {
  out = {};
  if (!data) return kStatusNoPath;
  TRef<ZvURL*> url;
  bool isStale = false;
  if (const TRef<QkErrorRef> error =
          QkURLCreateByResolvingBookmarkData(data, /*relativeTo=*/nullptr, url, isStale))
    return TranslateQkError(error.get());
  return url ? GetNodeFromURL(url.get(), out, kNoOptions) : kStatusNoTarget;
}

int32_t TNode::GetZqDesc(ZqDesc& descriptor) const {
  const TFSInfo::Ptr record = GetFSInfo();
  if (record->IsVirtual()) {
    descriptor = {kZqTypeNull, nullptr};
    return kStatusOK;
  }
  TRef<QkDataRef> bookmark = record->CopyBookmarkData();
  if (!bookmark) return kStatusNoItem;
  descriptor = {kZqTypeBookmarkData, bookmark.detach()};
  return kStatusOK;
}

int32_t TNode::CopyOriginalPath(TString& out) const {
  bool isVolume = false;
  bool isContainer = false;
  TString path;
  if (const int32_t status = GetFSInfo()->GetAliasInfoFrom(isVolume, isContainer, &path, nullptr))
    return status;
  out = path;
  return path.IsEmpty() ? kStatusNoTarget : kStatusOK;
}
