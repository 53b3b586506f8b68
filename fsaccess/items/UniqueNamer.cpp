/*
 * Remembers the last name tried and passes it to the client's callback, which gives the next.
 * SetSeed comes first, since it sets the wanted name, the current name and the suffix. Each
 * success replaces the current name, so a further call builds on it, while a failure leaves it as
 * it was.
 */
#include "fsaccess/items/UniqueNamer.h"

#include "foundation/PathName.h"

TUniqueNamer::TUniqueNamer(NodeUniqueNameStringCallback callback, const NodeClientContext* context)
    : fCallback(callback),
      fContext(std::make_shared<THeldClientContext>(context ? *context : NodeClientContext())) {}

void TUniqueNamer::SetSeed(const TString& seed, const TString& nameForSuffix) {
  fBaseName = fCurrentName = seed;
  fSuffix = FileSuffix(nameForSuffix);
}

int32_t TUniqueNamer::NextUniqueName(TString& name) {
  const int32_t status = std::visit(
      [this](auto callback) { return callback ? Ask(callback) : kStatusNoValue; }, fCallback);
  name = SlashesToColons(fCurrentName);
  return status;
}

int32_t TUniqueNamer::Ask(NodeUniqueNameCallback callback) {
  const BrindaUniStr255 current = fCurrentName.AsBrindaUniStr255();
  const BrindaUniStr255 suffix = fSuffix.AsBrindaUniStr255();
  // Cleared to its end: a client may claim more units than it writes.
  BrindaUniStr255 next = fBaseName.AsBrindaUniStr255();
  const int32_t status = callback(&current, &suffix, kNameSyntax, &next);
  if (status == kStatusOK) fCurrentName = TString(next);
  return status;
}

int32_t TUniqueNamer::Ask(NodeUniqueNameStringCallback callback) {
  QkStringRef next = nullptr;
  const int32_t status = callback(fCurrentName, fSuffix, &fContext->fContext, &next);
  // Held before the status is looked at, so that a name given along with a failure is released
  // too.
  const TAutoRef held(next);
  if (status == kStatusOK && held) fCurrentName = TString(held);
  return status;
}
