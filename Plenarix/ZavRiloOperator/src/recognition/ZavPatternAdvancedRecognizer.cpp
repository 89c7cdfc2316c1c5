/*
 * Recognizes repeated shapes on the output live body and declares each as a pattern with a
 * matching specification. CreateImageManifolds finds all patterns first, then has Specify describe
 * each one by its kind for the declaration.
 */
#include "ZavPatternAdvancedRecognizer.h"

#include "ZavCellManifoldsManager.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavPrPattern.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavfynProjectPilot.h"

using Specification = ZavPatternManifoldSpecificationAttribute;

static SharedPtr<Specification> Specify(const ZavPrPattern& pattern) {
  const auto count = static_cast<short>(pattern.GetInstances().size());
  // Places count from 0, so this is the second one; a linear pattern keeps only its translation.
  const ZavMathTransformation& step = pattern.GetPlace(1);
  constexpr int type = ZavPatternBuilding_Recognized;
  if (pattern.GetKind() == ZavPrPattern::Circular)
    return SharedPtr<Specification>::Take(new Specification(count, pattern.GetAngle(), pattern.GetAxis(), type));
  if (pattern.GetKind() == ZavPrPattern::Linear)
    return SharedPtr<Specification>::Take(new Specification(count, step.GetTranslation(), type));
  auto grid = SharedPtr<Specification>::Take(new Specification(count, step, type));
  // A pattern that is neither circular nor linear cannot rely on one step, so every place is
  // stored.
  for (short i = 0; i < count; ++i) grid->SetInstanceTransformation(i, pattern.GetPlace(i));
  return grid;
}

HRESULT ZavPatternAdvancedRecognizer::CreateImageManifolds() {
  ZavLiveBody* live = GetManager() ? GetManager()->GetOutputLiveBody() : nullptr;
  if (!live) return E_FAIL;
  if (GetFYNProjectLevel(55) != 0 && live->GetBody()->IsSurfacic()) {
    ZavHoxOutput::GetOut() << "No Natural Shape Pattern Recognition on Surfacic Body.\n";
    return S_OK;
  }
  // Names the stage under way, so that the message below can tell which one failed before the
  // error is passed on.
  const char* step = "ZavPr";
  try {
    const auto patterns = ZavPrPattern::Recognize(*live->GetBody());
    step = "DRep Pattern";
    for (const ZavPrPattern& pattern : patterns)
      ZavRiloPatternUtilities::DeclarePattern(*live, pattern.GetInstances(), Specify(pattern));
  } catch (const ZavError& error) {
    ZavHoxOutput::GetOut() << "\nError in " << step << " component : " << error.what() << "\n";
    throw;
  }
  return S_OK;
}
