// Marks what programs may use; everything else stays inside the library.
#pragma once

#define VK_EXPORT __attribute__((visibility("default")))
