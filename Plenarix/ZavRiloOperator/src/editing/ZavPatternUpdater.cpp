#include "ZavPatternUpdater.h"

#include <algorithm>

#include "ZavCellManifoldGroupUtilities.h"
#include "ZavError.h"
#include "ZavLiveBody.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavRiloInfra.h"
#include "ZavRiloPatternUtilities.h"

using Specification = ZavPatternManifoldSpecificationAttribute;

void ZavPatternUpdater::ComputeParameters() {
  for (ZavCellManifoldGroup* pattern : _Patterns)
    for (const auto& parameter :
         ZavfynManifoldEditorUtilities::CreateParameters(GetBody()->GetBody()->GetLiveBody(), pattern))
      _Parameters.push_back(parameter);
}

ZavPersistentBody* ZavPatternUpdater::ModifyWithFeatures(ZavPersistentBody* body, ZavfynPersistentContext* context) {
  _Edited.clear();
  for (ZavCellManifoldGroup* pattern : _Patterns) {
    ZavCellManifoldPatternNavigator navigator(GetBody()->GetBody()->GetLiveBody(), pattern);
    navigator.SetManifoldParameters(GetInfra().GetSpecInfra(), _NumOperatorId);
    if (!body || !navigator.PatternEditorContext()) continue;
    _Edited.push_back(std::make_unique<Edited>(Edited{navigator}));
    body = Modify(*_Edited.back(), body, context);
  }
  return body;
}

short ZavPatternUpdater::GetKeptInstance(const ZavCellManifoldGroup* pattern) const {
  for (const auto& each : _Parameters)
    if (each->GetDeclarationCMG() == pattern && each->GetHasChanged()) return each->GetKeptInstance();
  return 0;
}

ZavPersistentBody* ZavPatternUpdater::Modify(Edited& edited, ZavPersistentBody* body,
                                             ZavfynPersistentContext* context) const {
  const ZavCellManifoldPatternNavigator& old = edited.pattern;
  edited.specification = old.CreateEditedSpecification();
  const short before = old.GetNumberOfInstances(), count = edited.specification->GetNumberOfInstances();
  short model = GetKeptInstance(old.GetNetworkGroup());
  const bool fromEnd = model > 0 && model == before - 1, fromWithin = model > 0 && !fromEnd;
  while (model >= 0 && model < before && !old.GetInstanceGroup(model)) model += fromEnd ? -1 : 1;
  // Between the numbers of an instance before and now. Only rings begin within themselves, and any number will do
  // there.
  const short shift = fromEnd ? before - count : fromWithin ? std::max(0, model - count + 1) : 0;
  const short kept = model - shift;
  ZavMathTransformation back;
  // Nobody knows where further instances of a free pattern would stand.
  const bool isFree = edited.specification->GetPatternType() == Specification::General;
  if (count < 1 || model < 0 || model >= before || kept < 0 || kept >= count || (isFree && count > before) ||
      edited.specification->GetInstanceTransformation(kept).GetInverse(back) != S_OK) {
    GetInfra().SetLastError("TopOpInLivePatternInstancesNumberKOLiveOpe_ERR_8441");
    return nullptr;
  }
  edited.repeater = std::make_unique<ZavRiloPatternRepeater>(old, GetBody(), model, context);
  if (!edited.repeater->RemoveOthers(body)) return nullptr;
  ZavRiloPatternRepeater::Places places;
  edited.numbers = {{model, kept}};
  for (short i = 0; i < count; ++i) {
    const int status = edited.specification->GetInstanceActivationStatus(i);
    if (i == kept || (status != Specification::Active && status != Specification::OutOfSupport)) continue;
    const ZavMathTransformation way = edited.specification->GetInstanceTransformation(i) * back;
    const bool fits = edited.repeater->HasPlace(way);
    edited.specification->SetInstanceActivationStatus(i, fits ? Specification::Active : Specification::OutOfSupport);
    if (!fits) continue;
    const short number = i + shift >= 0 ? i + shift : before - 1 - (i + shift);  // new ones come after the old ones
    places.push_back({number, way});
    edited.numbers[number] = i;
  }
  return edited.repeater->Repeat(places);
}

// What came along from the input tells of the old pattern.
void ZavPatternUpdater::UpdateDeclaration(ZavPersistentBody* result) {
  ZavLiveBody& live = *result->GetBody()->GetLiveBody();
  for (const auto& edited : _Edited) {
    std::vector<ZavListPtrZavFace> instances(edited->specification->GetNumberOfInstances());
    ZavListPtrZavCellManifoldGroup outdated;
    for (const auto& [instance, faces] : edited->repeater->GetInstances(result)) {
      instances[edited->numbers.at(instance)] = faces;
      for (const ZavFace* face : faces)
        if (ZavCellManifoldGroup* group = ZavRiloPatternUtilities::GetPatternGroup(live, live.GetCellManifold(face)))
          outdated.AppendIfAbsent(group);
    }
    for (ZavCellManifoldGroup* group : outdated) ZavCellManifoldGroupUtilities::RemoveGroupWithAllChildren(live, group);
    if (!ZavRiloPatternUtilities::DeclarePattern(live, instances, edited->specification))
      ZAV_THROW(InvalidInternalData);
  }
}
