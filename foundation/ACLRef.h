// Holds what an access-control call handed out until the end of a scope.
#pragma once

#include "platform/files/AccessList.h"

template <class T>
class TACLRef {
 public:
  explicit TACLRef(T adopted) : fRef(adopted) {}
  ~TACLRef() {
    if (fRef) AccessListFree(fRef);
  }
  TACLRef(const TACLRef&) = delete;
  TACLRef& operator=(const TACLRef&) = delete;

  T get() const { return fRef; }
  explicit operator bool() const { return fRef != nullptr; }

 private:
  T fRef;
};
