#include "ZavDeclOpFactory.h"

#include "OperatorIdentifiers.h"
#include "ZavFillDictionary.h"
#include "ZavICreateInstance.h"
#include "ZavMetaClass.h"

namespace {

class ZavDeclOpFactoryCreate : public ZavICreateInstance {
 public:
  static ZavMetaClass* MetaObject() {
    static ZavMetaClass meta("ZavDeclOpFactory", ZavBaseUnknown::MetaObject(), "ZavDeclOpFactoryCreate");
    return &meta;
  }
  ZavMetaClass* GetMetaObject() const override { return MetaObject(); }

  HRESULT CreateInstance(void** object) override {
    if (!object) return E_POINTER;
    *object = static_cast<ZavExtHoxReplay*>(new ZavDeclOpFactory);
    return S_OK;
  }
};

}  // namespace

ZavMetaClass* ZavDeclOpFactory::MetaObject() {
  static ZavMetaClass meta("ZavDeclOpFactory", ZavExtHoxReplay::MetaObject());
  return &meta;
}

HRESULT ZavDeclOpFactory::GetAvailableOperators(ZavListValZavString& identifiers) {
  using namespace OperatorIdentifiers;
  for (const ZavString& identifier : {RiloShapeTransformFace,
                                      RiloShapeThicknessFace,
                                      RiloShapeReplaceFace,
                                      RiloShapeDraftFace,
                                      RiloShapeEraseFace,
                                      DeclarativeOperator,
                                      RiloShapeVariationalTransformCell,
                                      RiloShapeDRepDependencyUpdater,
                                      ManifoldEditor,
                                      ZavDefeatureOpe,
                                      RiloRemoveFeature,
                                      RiloRedoFeature,
                                      RiloShapeFillet,
                                      RiloShapePatternDRepCreator,
                                      ZavString("ZavTopVManipulate"),
                                      RiloShapeSingleCompatible,
                                      RiloShapeAutoMirror,
                                      RiloShapeMirrorNavigator,
                                      RibFilOrder,
                                      IntraFeatureOrder,
                                      RenovateMeshBRep,
                                      RiloShapeSplit,
                                      RiloShapeChamfer,
                                      RiloShapeCornerFace,
                                      fynAutoPartitioningQualityChecker,
                                      fynAutoPartitioning,
                                      fynSweepableElementsSawyer,
                                      fynSweepableElementsHunter,
                                      RiloShapeSingleTransformFace,
                                      ZavDraftGroupRecognizerOpe,
                                      ZavMinimalRibbonFinderOpe})
    identifiers.Append(identifier);
  return S_OK;
}

HRESULT ZavDeclOpFactory::GetSharedlibOfOperator(const ZavString& identifier, ZavString*& library) {
  library = new ZavString(identifier == "BRepToDRepTopOperator"       ? "ZavTopologicalOperators"
                          : identifier == "CellManifoldGroupOperator" ? "ZavTopologicalObjects"
                                                                      : "ZavRiloOperator");
  return S_OK;
}

void ZavDeclOpFactory::Register() {
  ZavFillDictionary::Register(ZavDeclOpFactoryCreate::MetaObject(), IID_ZavICreateInstance,
                              []() -> ZavBaseUnknown* { return new ZavDeclOpFactoryCreate; });
}
