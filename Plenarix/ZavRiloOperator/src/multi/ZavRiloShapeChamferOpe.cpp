#include "ZavRiloShapeChamferOpe.h"

#include "OperatorIdentifiers.h"
#include "ZavGeoFactory.h"
#include "ZavHoxReplay.h"
#include "ZavHoxXJWScaleManager.h"
#include "ZavMathStream.h"
#include "ZavRiloShapeChamferImpl.h"
#include "ZavRiloShapeMultiFrame.h"
#include "ZavRiloShapeSingleChamferOpe.h"

using Front = ZavRiloShapeChamferOpe;
using Impl = ZavRiloShapeChamferImpl;

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeChamferOpe", &ZavRiloShapeModifyFaceOperator::StaticMetaClass());
  return metaClass;
}
const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeChamfer;
}

HRESULT Front::AppendRibbon(ZavDynChamferRibbon* ribbon, ZavRiloShapeExtTopOperator* owner) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  return implementation ? implementation->AppendRibbon(ribbon, owner) : E_FAIL;
}

void Front::AppendRibbons(const ZavListPtrZavDynChamferRibbon& ribbons, ZavListPtrZavDynChamferRibbon& refused) {
  for (ZavDynChamferRibbon* ribbon : ribbons)
    if (ribbon && AppendRibbon(ribbon) != S_OK) refused.Append(ribbon);
}

void Front::GetRibbons(ZavListPtrZavDynChamferRibbon& ribbons) const {
  const Impl* implementation = ZavImplementationOf<Impl>(*this);
  if (implementation && implementation->GetRibbonContext())
    implementation->GetRibbonContext()->GetChamferRibbons(ribbons);
}

void Front::SetApproxChamferMode() {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetApproxChamferMode(true);
}

void Front::SetRedoFeatureMode() {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetRedoFeatureMode(true);
}

HRESULT Front::GetBoneToRibbonMatching(ZavListPtrZavBoneChamfer& bones, ZavListPtrZavDynChamferRibbon& ribbons) const {
  const Impl* implementation = ZavImplementationOf<Impl>(*this);
  if (!implementation) return E_FAIL;
  return implementation->GetBoneToRibbonMatching(&ZavRiloShapeOperator::CastToSingleChamferOpe, bones, ribbons);
}

// --- Creation ---------------------------------------------------------------------------------------------------

static constexpr int TraceNumber = 33;

static std::unique_ptr<Front> WithRibbon(std::unique_ptr<Front> front, const ZavListPtrZavEdge& edges,
                                         const ZavListPtrZavFace& supports, const Impl::Values& values) {
  if (!front) return nullptr;
  Impl& implementation = *ZavImplementationOf<Impl>(*front);
  implementation.SetValues(values);
  implementation.SetInputEdgesToModify(edges);
  auto ribbon = std::make_unique<ZavDynChamferRibbon>(edges, supports, values.type, values.left, values.right,
                                                      values.propagation);
  if (front->AppendRibbon(ribbon.get()) == S_OK) ribbon.release();
  return front;
}

std::unique_ptr<Front> ZavCreateRiloShapeChamferOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
  return ZavCreateRiloShapeMulti<Front, Impl>(TraceNumber, factory, data, body);
}

std::unique_ptr<Front> ZavCreateRiloShapeChamferOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                    const ZavListPtrZavEdge& edges, const ZavListPtrZavFace& supports,
                                                    ZavDynTypeChamfer type, double left, double right,
                                                    int propagation) {
  return WithRibbon(ZavCreateRiloShapeChamferOpe(factory, data, body), edges, supports,
                    {type, left, right, propagation});
}

std::unique_ptr<Front> ZavCreateRiloShapeChamferOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                    ZavPersistentBody* body, ZavRiloInfra& infra) {
  return ZavCreateRiloShapeMulti<Front, Impl>(TraceNumber, factory, data, body, infra);
}

std::unique_ptr<Front> ZavCreateRiloShapeChamferOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                    ZavPersistentBody* body, const ZavListPtrZavEdge& edges,
                                                    const ZavListPtrZavFace& supports, ZavDynTypeChamfer type,
                                                    double left, double right, ZavRiloInfra& infra, int propagation) {
  return WithRibbon(ZavCreateRiloShapeChamferOpe(factory, data, body, infra), edges, supports,
                    {type, left, right, propagation});
}

template <class Cell>
static void ReadCells(ZavMathStream& stream, const ZavGeoFactory& factory, const char* key, ZavListPtr<Cell>& cells) {
  for (int left = stream.ReadCount(key); left > 0; --left) cells.Append(stream.ReadObject<Cell>(factory, ""));
}

std::unique_ptr<Front> ZavLoadRiloShapeChamfer(ZavMathStream& stream, double scale) {
  constexpr short WithRibbonSection = 3;
  ZavRecordedOperator record;
  if (!record.Open(stream, WithRibbonSection, scale)) return nullptr;
  const ZavGeoFactory& factory = *record.inputs.factory;
  ZavListPtrZavEdge edges;
  ZavListPtrZavFace supports;
  Impl::Values values;
  ReadCells(stream, factory, "NbEdgesToChamfer", edges);
  ReadCells(stream, factory, "NbSuportFaces", supports);
  supports.RemoveNulls();
  short type = 0, propagation = 1;
  stream.ReadShort(type, "TypeChamfer");
  stream.ReadDouble(values.left, "LeftValue");
  stream.ReadDouble(values.right, "RightValue");
  stream.ReadShort(propagation, "TypePropag");
  values.type = static_cast<ZavDynTypeChamfer>(type), values.propagation = propagation;
  if (ZavDynChamferRibbon::IsLeftLength(values.type)) values.left *= scale;
  if (ZavDynChamferRibbon::IsRightLength(values.type)) values.right *= scale;

  const bool hasSection = record.version >= WithRibbonSection;
  auto front = ZavCreateRiloShapeChamferOpe(record.inputs.factory, &record.inputs.data, record.inputs.GetBody());
  if (!front) return nullptr;
  if (!hasSection) front = WithRibbon(std::move(front), edges, supports, values);
  front->SetHoxXJWScaleManager(new ZavHoxXJWScaleManager(scale));
  if (hasSection) {
    ZavImplementationOf<Impl>(*front)->SetValues(values);
    ZavfynRibbonContext::ReadInput(factory, *front, stream, scale);
  }
  ZavRiloShapeExtTopOperator::ReadLiveShapeExtTopInput(*front, stream);
  stream.CloseReadStreamHeader();
  return front;
}
ZAV_REPLAY_LOADER(RiloShapeChamfer)
