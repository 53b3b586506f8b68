#include "foundation/StatusText.h"

#include <gtest/gtest.h>

#include "platform/objects/ErrorNumbers.h"
#include "tamsket/Status.h"

namespace {

TEST(StatusText, TellsStatusesAndErrorNumbers) {
  EXPECT_STREQ(HalvexStrError(kStatusNotFound), "No such file or folder");
  EXPECT_STREQ(HalvexStrError(kENOTEMPTY), "Directory not empty");
  EXPECT_STREQ(HalvexStrError(100000 + kEXDEV), "Invalid cross-device link");
  EXPECT_STREQ(HalvexStrError(-1), "Unknown status");
  EXPECT_STREQ(HalvexStrError(INT32_MAX), "Unknown status");
}

}  // namespace
