#include "ZavRiloPatternRepeater.h"

#include <algorithm>

#include "ZavRiloInfra.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopRemoveFaceG1G2OpeBridge.h"
#include "ZavTopRepeatFaces.h"

using Repeater = ZavRiloPatternRepeater;

ZavRiloInfra& Repeater::GetInfra() const {
  return *_Input->GetInfra()->GetAsRiloInfra();
}

// With all that grew out of them.
ZavListPtrZavFace Repeater::Follow(const ZavListPtrZavFace& faces, ZavPersistentBody* from,
                                   ZavPersistentBody* to) const {
  ZavListPtrZavPersistentFace identities;
  ZavListPtrZavFace now;
  GetInfra().GetListOfPersistentFacesInContainer(faces, from, identities);
  GetInfra().GetListOfPersistentFacesRepresentationByModificationAndCreationAncestors(identities, to, now);
  return now;
}

bool Repeater::RemoveOthers(ZavPersistentBody* body) {
  ZavListPtrZavFace others;
  for (short instance = 0; instance < _Pattern.GetNumberOfInstances(); ++instance)
    if (instance != _Model)
      others.AppendIfAbsent(Follow(ZavRiloPatternUtilities::GetFacesWithRibbons(_Pattern, instance), _Input, body));
  _Alone = body;
  if (!others.IsEmpty()) {
    ZavHoxJournalList journal(GetInfra().GetSoftwareConfiguration());
    const ZavTopData data(GetInfra().GetSoftwareConfiguration(), &journal);
    const auto op = ZavCreateTopRemoveFaceG1G2OpeBridge(GetInfra().GetFactory(), &data, body->GetBody(), others);
    _Alone = GetInfra().RunTopOperator(op.get(), {body}, _Context);
  }
  if (!_Alone) return false;
  _ModelFaces = Follow(ZavRiloPatternUtilities::GetFacesWithRibbons(_Pattern, _Model), _Input, _Alone);
  return !_ModelFaces.IsEmpty();
}

bool Repeater::HasPlace(const ZavMathTransformation& way) const {
  const ZavBody& body = *_Alone->GetBody();
  ZavListPtrZavFace supports;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(_ModelFaces), &body, supports);
  supports.Remove(_ModelFaces);
  ZavListPtrZavEdge borders;
  ZavRiloShapeUtilities::GetBorders(_ModelFaces, borders);
  constexpr int Samples = 8;
  return std::all_of(borders.begin(), borders.end(), [&](const ZavEdge* border) {
    const ZavCrvLimits limits = border->GetLimits();
    for (int i = 0; i < Samples; ++i) {
      const double at = limits.GetLow() + (limits.GetHigh() - limits.GetLow()) * i / Samples;
      const ZavMathPoint there = way * border->GetPointAt(at);
      if (std::none_of(supports.begin(), supports.end(), [&](const ZavFace* face) { return face->Locate(there) <= 0; }))
        return false;
    }
    return true;
  });
}

ZavPersistentBody* Repeater::Repeat(const Places& places) {
  _Instances.clear();
  ZavRiloInfra& infra = GetInfra();
  infra.GetListOfPersistentFacesInContainer(_ModelFaces, _Alone, _Instances[_Model]);
  if (places.empty()) return _Alone;
  std::vector<ZavMathTransformation> ways;
  for (const auto& place : places) ways.push_back(place.second);
  ZavHoxJournalList repetition(infra.GetSoftwareConfiguration()), inPlace(infra.GetSoftwareConfiguration());
  const ZavTopData data(infra.GetSoftwareConfiguration(), &repetition);
  const auto op = ZavCreateTopRepeatFaces(infra.GetFactory(), &data, _Alone->GetBody(), _ModelFaces, ways);
  ZavPersistentBody* repeated = infra.RunTopOperator(op.get(), {_Alone}, _Context);
  if (!repeated) return nullptr;

  std::map<short, ZavListPtrZavFace> copies;
  for (const ZavHoxJournalItem* item = repetition.Next(nullptr); item; item = repetition.Next(item)) {
    ZavFace* face = item->HasInfo() ? ZavCast<ZavFace>(item->GetFirstObjs()[1]) : nullptr;
    if (!_ModelFaces.Contains(face)) continue;
    const short instance = places[item->GetInfo() - 1].first;
    for (ZavGeometry* last : item->GetLastObjs())
      if (ZavFace* copy = ZavCast<ZavFace>(last)) copies[instance].Append(copy);
    ZavListPtrZavFace before;
    ZavRiloPatternUtilities::GetImageFacesFromFaces(_Pattern, Follow({face}, _Alone, _Input), instance, before);
    if (!before.IsEmpty()) inPlace.Report(ZavJournal_Modification, before, item->GetLastObjs());
  }
  infra.RematchPersistentCellsInPersistentBody(repeated, &inPlace, {_Input});
  for (const auto& [instance, faces] : copies)
    infra.GetListOfPersistentFacesInContainer(faces, repeated, _Instances[instance]);
  return repeated;
}

std::map<short, ZavListPtrZavFace> Repeater::GetInstances(ZavPersistentBody* body) const {
  std::map<short, ZavListPtrZavFace> now;
  for (const auto& [instance, identities] : _Instances)
    GetInfra().GetListOfPersistentFacesRepresentation(identities, body, now[instance]);
  return now;
}
