#pragma once
#include <memory>

#include "HRESULT.h"
#include "ZavManifoldParameter.h"
#include "ZavRiloShapeModifyFaceOperator.h"

class ZavMathStream;
class ZavRiloInfra;

// Gives features new values: the radius of a fillet, a hole or a shaft, the lengths of a chamfer, the angle of a draft,
// the radius or the height of a button, how many instances a pattern has and where they stand, how thick the walls of a
// hollowed body are; or moves a plane along its normal, outwards for a positive value. Fillets also list radii along
// their way, inactive: SetActive lets them vary there. What is repeated in a pattern or beyond a plane of symmetry gets
// the same values, the other side of a wall those that keep it as thick as it is. When a value cannot be reached, or
// would cost another fillet, the run is refused, and all values are as they were before; only a new step between
// instances may cost some, with a warning. Instances of a lattice are counted in all: more of them begin a new column.
//
//   auto editor = ZavCreateManifoldEditor(&factory, &topData, body);
//   editor->RetrieveManifoldUpdaters(ZavListPtrZavFace{face});
//   editor->GetManifoldParameters(parameters);
//   for (ZavManifoldParameter* each : parameters)
//     if (each->GetKey() == ZavManifoldParameter::FilletRadius) each->GetAsValue()->SetValue(8);
//   if (editor->Run() == 0) result = editor->GetResult();
//
// Four fillets have some 36 values. GetKey tells what a value means, GetDeclaration whose it is: its GetFaces are those
// of the feature. Values of a pattern or a wall have a GetDeclarationCMG instead. Lengths and angles answer GetAsValue;
// the number of instances is a GetAs<ZavManifoldIntValue>(), the step between them a GetAs<ZavManifoldVector>().
//
// On a plain body, patterns and drafts are found only after somebody has asked for them:
//
//   auto known = ZavCreateAdvancedBRepToDRepOperator(&factory, &topData, body, ZavDRepBehavior::Patterns);
//   known->AddDeclarativeManifoldAgent(std::make_unique<ZavDraftAdvancedRecognizer>());  // see ZavRecognizers.h
//   if (known->Run() == 0) body = known->GetResult();  // see ZavCreateAdvancedBRepToDRepOperator.h
class ZavManifoldEditor : public ZavRiloShapeModifyFaceFront<ZavManifoldEditor> {
 public:
  static constexpr const char* Name = "ZavManifoldEditor";
  using ZavRiloShapeModifyFaceFront::ZavRiloShapeModifyFaceFront;
  static const ZavString& GetDefaultOperatorId();
  ZavManifoldEditor* CastToManifoldEditor() override { return this; }

  // Finds the values of the features and patterns that these faces belong to; recognises them first on a body without
  // features. E_FAIL for faces of another body.
  HRESULT RetrieveManifoldUpdaters(const ZavListPtrZavFace& faces);
  // The same for some cell manifolds of a body that knows its features. Further bodies have to be known before. E_FAIL
  // for manifolds of another body. With `create` off nothing is made yet.
  HRESULT RetrieveManifoldUpdaters(const ZavListPtrZavCellManifold& selected, bool create = true);
  void SetInputListOfCellManifold(const ZavListPtrZavCellManifold& selected);  // in place of the last selection
  // Appends those of the selection. They stay the operator's and live as long as it does.
  void GetManifoldParameters(ZavListPtrZavManifoldParameter& parameters) const;
  // Takes over the state of a parameter that was changed elsewhere. E_FAIL when none here is the same.
  HRESULT UpdateParameters(const ZavManifoldParameter* parameter);
  void UpdateParameters();  // lets values that exclude each other follow the latest change
  // For values that the operator did not find itself. Shares the parameter.
  void AppendParameter(ZavManifoldParameter* parameter);
  // Whether the values of a selection say all about it: a corner of fillets needs one of these.
  HRESULT IsSelectionFullyCovered(const ZavListPtrZavCellManifold& selected, bool& covered) const;
  HRESULT IsSelectionFullyCovered(const ZavListPtrZavCellManifold& selected, unsigned char& covered) const {
    bool isCovered = covered != 0;
    const HRESULT answer = IsSelectionFullyCovered(selected, isCovered);
    covered = isCovered;
    return answer;
  }
  // For programs that show a feature while its values change: picks one by a cell and its manifold, after the values
  // were found; then gives a skin of its faces, as they are after the last run, one of the faces that each of its
  // values is about, and the values. The skins are new bodies of the factory. E_FAIL when nothing was picked, or the
  // feature is gone.
  HRESULT SetLocationCell(ZavCell* cell, ZavManifold* manifold);
  HRESULT CreateUXDRep(ZavBody*& main, ZavListPtrZavBody& shown, ZavListPtrZavManifoldParameter& parameters);
  void SetNoTopologicalBuild();  // features around the edited ones stay as they are. Default: off

  bool CreateOrUpdate(ZavMathStream& stream) override;
};

std::unique_ptr<ZavManifoldEditor> ZavCreateManifoldEditor(ZavGeoFactory* factory, const ZavTopData* data,
                                                           ZavBody* body);
std::unique_ptr<ZavManifoldEditor> ZavCreateManifoldEditor(ZavGeoFactory* factory, const ZavTopData* data,
                                                           ZavPersistentBody* body, ZavRiloInfra& infra);

// The same by references.
inline auto ZavCreateManifoldEditor(ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body) {
  return ZavCreateManifoldEditor(&factory, &data, &body);
}
inline auto ZavCreateManifoldEditor(ZavGeoFactory& factory, const ZavTopData& data, ZavPersistentBody& body,
                                    ZavRiloInfra& infra) {
  return ZavCreateManifoldEditor(&factory, &data, &body, infra);
}

// Makes the operator again from its record, `scale` times as large; null for a record of an unknown version.
std::unique_ptr<ZavManifoldEditor> ZavLoadManifoldEditor(ZavMathStream& stream, double scale = 1);
