// Which answers fit which conflicts.
#pragma once

#include "foundation/OptionSets.h"
#include "tamsket/Operations.h"

// An item of another kind has the name. It becomes kConflictNameTaken before the client is asked.
inline constexpr OperationConflict kConflictKindsDiffer{0x20000000};

// Whether the record may go on with this answer. Skipping and cancelling always fit.
bool IsAnswerTo(OperationConflict conflicts, OperationResolution answer, OperationOptions options);
