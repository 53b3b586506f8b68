// A client's block (tamsket/Loop.h) as a function object, whatever arguments its function takes
// behind `info`.
//
// The context is retained once, when the block is taken over, and released when the last copy goes:
// do not let that happen under a lock. Any thread may call and copy it.
#pragma once

#include <memory>

#include "tamsket/Loop.h"

class THeldClientContext {
 public:
  explicit THeldClientContext(const NodeClientContext& given) : fContext(given) {
    if (fContext.retain) fContext.retain(fContext.info);
  }
  THeldClientContext(const THeldClientContext&) = delete;
  ~THeldClientContext() {
    if (fContext.release) fContext.release(fContext.info);
  }

  NodeClientContext fContext;
};

template <class Block>
class TClientBlock {
 public:
  explicit TClientBlock(const Block& block) : fHeld(std::make_shared<const Held>(block)) {}

  template <class... Args>
  auto operator()(Args... args) const {
    return fHeld->block.function(fHeld->block.context.info, args...);
  }

 private:
  struct Held {
    explicit Held(const Block& given) : block(given), context(given.context) {}
    const Block block;
    const THeldClientContext context;
  };

  std::shared_ptr<const Held> fHeld;
};
