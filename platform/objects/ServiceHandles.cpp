/*
 * Defines two list positions as distinct endless objects, initialized at compile time, so that
 * their handles need neither start-up code nor release.
 */
#include "platform/objects/ServiceHandles.h"

namespace {

class ListPosition final : public XjSharedFileListItem {
 public:
  constexpr ListPosition() : XjSharedFileListItem(Lifetime::Endless) {}
};

constinit EndlessObject<ListPosition> gBeforeFirst;
constinit EndlessObject<ListPosition> gLast;

}  // namespace

const XjSharedFileListItemRef kXjSharedFileListItemBeforeFirst = &gBeforeFirst.value;
const XjSharedFileListItemRef kXjSharedFileListItemLast = &gLast.value;
