/*
 * Turns an access list into text, one line for each entry in list order, and frees what callers
 * were handed, by the means that fits each type.
 */
#include "platform/files/AccessList.h"

#include <cstdlib>
#include <cstring>

#include "platform/objects/Format.h"

char* AccessListCopyText(const AccessList& list) {
  std::string text;
  for (const AccessEntry& entry : list.entries) {
    text += FormatText("%s %@ 0x%x%s\n", {entry.tag == AccessTag::Allow ? "allow" : "deny",
                                          QkUUID::with(entry.identity), entry.rights,
                                          entry.isInherited ? " inherited" : ""});
  }
  // Allocated with malloc, hence std::free in the overload for text.
  return strdup(text.c_str());
}

void AccessListFree(AccessListRef list) {
  delete list;
}
void AccessListFree(char* text) {
  std::free(text);
}
void AccessListFree(unsigned char (*identity)[16]) {
  std::free(identity);
}
