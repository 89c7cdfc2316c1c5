/*
 * Keeps an industry number together with ranges for fillet radius, chamfer distance and chamfer
 * angle, and lets a copied body carry that number to where it is pasted. Creation runs through
 * Init, which opens the ranges again, so limits have to be narrowed after it. AttachContextForCopy
 * stores the number on the body, and the two paste questions look it up under the same key.
 */
#include "ZavDeclarativeContext.h"

#include "ZavBody.h"
#include "ZavGeoFactory.h"

ZavDeclarativeContext* ZavDeclarativeContext::ZavCreateDeclarativeContext(int industry,
                                                                          ZavSoftwareConfiguration* configuration,
                                                                          ZavGeoFactory* factory) {
  if (!configuration) return nullptr;
  auto* made = new ZavDeclarativeContext;
  made->Init(industry, configuration, factory);
  return made;
}

void ZavDeclarativeContext::Init(int industry, ZavSoftwareConfiguration*, ZavGeoFactory*) {
  _Industry = industry;
  _FilletRadius = _ChamferDist = Lengths;
  _ChamferAngle = Angles;
}

const char* ZavDeclarativeContext::GetContextIndustryName(int industry) {
  switch (industry) {
    case ZavIndustry_PowerTrain:
      return "PowerTrain";
    case ZavIndustry_HighTech:
      return "HighTech";
    case ZavIndustry_Default:
      return "Default";
    case ZavIndustry_Casted:
      return "Casted";
    case ZavIndustry_Plastic:
      return "Plastic";
    default:
      return nullptr;
  }
}

void ZavDeclarativeContext::GetContextIndustryValues(int, ZavSoftwareConfiguration*, ZavGeoFactory*,
                                                     double (&values)[12]) {
  // The order fixes the layout: range n, counted from 0, fills values[2n] and values[2n + 1], so
  // the draft angle, n = 3, lands in 6 and 7. Six ranges fill the twelve places exactly; one more
  // would write past the end.
  const Range* const ranges[] = {&Lengths, &Lengths, &Angles, &Angles, &Lengths, &Lengths};
  int i = 0;
  for (const Range* range : ranges) values[i++] = range->low, values[i++] = range->high;
}

bool ZavDeclarativeContext::IsScaleCompatible(int, ZavSoftwareConfiguration*, const ZavGeoFactory* factory) {
  return !factory || factory->GetTolerance()->GetResolution() == ZavResolution;  // a model in millimetres
}

int ZavDeclarativeContext::IsCompatibleWith(const ZavGeoFactory* factory) const {
  return IsScaleCompatible(_Industry, nullptr, factory) ? 0 : 1;
}

static const char CopiedFrom[] = "IndustryOfCopy";

bool ZavDeclarativeContext::HasCopyPasteAttribut(const ZavBody* body) {
  return body && body->FindAttribute<int>(CopiedFrom);
}

int ZavDeclarativeContext::AttachContextForCopy(ZavBody* body, ZavSoftwareConfiguration*) const {
  if (!body) return -1;
  body->PutAttribute(CopiedFrom, _Industry);
  return 0;
}

int ZavDeclarativeContext::CompareContextBeforePaste(const ZavBody* body, const ZavDeclarativeContext* context) {
  const int* industry = body ? body->FindAttribute<int>(CopiedFrom) : nullptr;
  // The pointer is tested, not the number, so a stored industry of 0 still counts as known.
  if (!industry || !context) return 2;
  return *industry == context->GetIndustry() ? 0 : 1;
}
