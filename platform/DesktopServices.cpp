/*
 * Supplies two marker items for list positions, static objects that differ only by address, and
 * frees what belongs to access lists: the list itself through QkRelease, its text and identities
 * through free.
 */
#include "platform/DesktopServices.h"

#include <cstdlib>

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

void AccessListFree(AccessListRef list) {
  QkRelease(list);
}
void AccessListFree(char* text) {
  std::free(text);
}
void AccessListFree(unsigned char (*identity)[16]) {
  std::free(identity);
}
