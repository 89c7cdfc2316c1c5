#include "ZavIPJexDeclOpeItfBldrImpl.h"

#include <type_traits>

#include "ZavCellManifoldSimplePatternCreator.h"
#include "ZavContextualRedoOpe.h"
#include "ZavContextualRemoveOpe.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavDeclarativeManifoldAgentFactories.h"
#include "ZavDeclarativeOperator.h"
#include "ZavDefeatureOpe.h"
#include "ZavDefeatureOptions.h"
#include "ZavFillDictionary.h"
#include "ZavIPJexBRepToDRepOperator.h"
#include "ZavIPJexContextualRedo.h"
#include "ZavIPJexContextualRemove.h"
#include "ZavIPJexDeclOpeItfBldr.h"
#include "ZavIPJexDeclarativeOperator.h"
#include "ZavIPJexDefeatureOpe.h"
#include "ZavIPJexManifoldEditor.h"
#include "ZavIPJexRefeatureOpe.h"
#include "ZavIPJexRunnerOperator.h"
#include "ZavIPJexfynAutoPartitioningOpe.h"
#include "ZavIPRiloExtrudeOpe.h"
#include "ZavIPRiloSelectionAnalyzerOpe.h"
#include "ZavIPRiloShapeAdvancedStampOpe.h"
#include "ZavIPRiloShapeChamferOpe.h"
#include "ZavIPRiloShapeCircularShapeOpe.h"
#include "ZavIPRiloShapeClashStatusOpe.h"
#include "ZavIPRiloShapeCloseOperator.h"
#include "ZavIPRiloShapeCornerFaceOpe.h"
#include "ZavIPRiloShapeDRepDependencyUpdaterOpe.h"
#include "ZavIPRiloShapeDRepGroupOpe.h"
#include "ZavIPRiloShapeDraftFaceOpe.h"
#include "ZavIPRiloShapeEraseFaceOpe.h"
#include "ZavIPRiloShapeExtrapolOpe.h"
#include "ZavIPRiloShapeFillOpe.h"
#include "ZavIPRiloShapeFilletOpe.h"
#include "ZavIPRiloShapeParallelOpe.h"
#include "ZavIPRiloShapePatternDRepCreatorOpe.h"
#include "ZavIPRiloShapeReplaceFaceOpe.h"
#include "ZavIPRiloShapeRunnerOpe.h"
#include "ZavIPRiloShapeSolveClashOpe.h"
#include "ZavIPRiloShapeSolveSystemOpe.h"
#include "ZavIPRiloShapeSplitOpe.h"
#include "ZavIPRiloShapeThicknessFaceOpe.h"
#include "ZavIPRiloShapeValidateOpe.h"
#include "ZavIPRiloShapeVariationalTransformCellOpe.h"
#include "ZavIPRiloTopDeformationOpe.h"
#include "ZavManifoldEditor.h"
#include "ZavMetaClass.h"
#include "ZavRefeatureOpe.h"
#include "ZavRiloExtrudeOpe.h"
#include "ZavRiloSelectionAnalyzerOpe.h"
#include "ZavRiloShapeAdvancedStampOpe.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavRiloShapeCircularShapeOpe.h"
#include "ZavRiloShapeClashStatusOpe.h"
#include "ZavRiloShapeCloseOperator.h"
#include "ZavRiloShapeCornerFaceOpe.h"
#include "ZavRiloShapeDRepDependencyUpdaterOpe.h"
#include "ZavRiloShapeDRepGroupOpe.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeExtrapolOpe.h"
#include "ZavRiloShapeFillOpe.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeGlobalButtonNavigator.h"
#include "ZavRiloShapeParallelOpe.h"
#include "ZavRiloShapePatternDRepCreatorOpe.h"
#include "ZavRiloShapeReplaceFaceOpe.h"
#include "ZavRiloShapeRunnerOpe.h"
#include "ZavRiloShapeSolveClashOpe.h"
#include "ZavRiloShapeSolveSystemOpe.h"
#include "ZavRiloShapeSplitOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeValidateOpe.h"
#include "ZavRiloShapeVariationalTransformCellOpe.h"
#include "ZavRiloTopDeformationOpe.h"
#include "ZavfynAutoPartitioningOpe.h"
#include "ZavfynKeepTopUtil.h"

ZavMetaClass* ZavIPJexDeclOpeItfBldr::MetaObject() {
  static ZavMetaClass meta("ZavIPJexDeclOpeItfBldr", ZavBaseUnknown::MetaObject());
  return &meta;
}

HRESULT ZavIPJexDeclOpeItfBldr::QueryInterface(const GUID& identifier, void** object) {
  if (identifier != IID_ZavIPJexDeclOpeItfBldr) return ZavBaseUnknown::QueryInterface(identifier, object);
  if (!object) return E_POINTER;
  AddRef();
  *object = this;
  return S_OK;
}

namespace {

// Hands on what a creator has made: operators as an interface object that owns them, everything else as it is.
template <class Answer, class Made>
Answer HandOn(Made made) {
  if constexpr (std::is_pointer_v<Answer>) {
    using Interface = std::remove_pointer_t<Answer>;
    std::unique_ptr<ZavHoxVirtual> op(std::move(made));
    if (!op) return nullptr;
    ZavHoxVirtualItf* itf = Interface::ItfMetaClass.MakeRoot(*op, ZavHoxItfDestr_Delete);
    op.release();
    return static_cast<Interface*>(itf);
  } else {
    return made;
  }
}

#define ZAV_BUILDER_METHOD(Result, Name, Parameters, ...) \
  Result Name Parameters override {                       \
    return HandOn<Result>(Zav##Name(__VA_ARGS__));        \
  }

class ZavIPJexDeclOpeItfBldrImpl : public ZavIPJexDeclOpeItfBldr {
 public:
  static ZavMetaClass* MetaObject() {
    static ZavMetaClass meta("ZavIPJexDeclOpeItfBldrImpl", ZavIPJexDeclOpeItfBldr::MetaObject(), "ZavHoxObjectBuilder");
    return &meta;
  }
  ZavMetaClass* GetMetaObject() const override { return MetaObject(); }

  const ZavString* GetRiloShapeTransformFaceOpeDefaultOperatorId() override {
    return &ZavRiloShapeTransformFaceOpe::GetDefaultOperatorId();
  }
  const ZavString* GetRiloShapeThicknessFaceOpeDefaultOperatorId() override {
    return &ZavRiloShapeThicknessFaceOpe::GetDefaultOperatorId();
  }
  const ZavString* GetRiloShapeDraftFaceOpeDefaultOperatorId() override {
    return &ZavRiloShapeDraftFaceOpe::GetDefaultOperatorId();
  }
  const ZavString* GetRiloShapeEraseFaceOpeDefaultOperatorId() override {
    return &ZavRiloShapeEraseFaceOpe::GetDefaultOperatorId();
  }
  const ZavString* GetDefeatureOpeDefaultOperatorId() override { return &ZavDefeatureOpe::GetDefaultOperatorId(); }

  Agent CreateCellManifoldSimplePatternCreator(short instances, const ZavMathTransformation& step,
                                               ZavPersistentCellInfra* infra) override {
    return std::make_unique<ZavCellManifoldSimplePatternCreator>(instances, step, infra);
  }
  HRESULT GetContextCandidates(ZavSoftwareConfiguration* configuration, ZavBody* body,
                               const ZavDeclarativeManifold* draft, ZavListPtrZavCellManifold& candidates) override {
    return ZavDeclarativeOperator::GetContextCandidates(configuration, body, draft, candidates);
  }
  bool IsContextCandidate(ZavSoftwareConfiguration* configuration, ZavBody* body, const ZavDeclarativeManifold* draft,
                          const ZavCellManifold* manifold) override {
    return ZavDeclarativeOperator::IsContextCandidate(configuration, body, draft, manifold);
  }
  bool IsATopToKeep(ZavGeoFactory* factory, ZavBody* body, const ZavListPtrZavCellManifold& manifolds,
                    std::unique_ptr<ZavfynAdvancedStampData>& data) override {
    return ZavfynKeepTopUtil::IsATopToKeep(factory, body, manifolds, data);
  }

  ZavIPJexDeclOpeItfBldrMethods(ZAV_BUILDER_METHOD)
};

}  // namespace

// For programs that load the library by name and ask for this function instead of the dictionary.
extern "C" ZavBaseUnknown* CreateBOAZavIPJexDeclOpeItfBldrZavIPJexDeclOpeItfBldrImpl() {
  return new ZavIPJexDeclOpeItfBldrImpl;
}

void ZavRegisterInterfaceBuilder() {
  ZavFillDictionary::Register(ZavIPJexDeclOpeItfBldrImpl::MetaObject(), IID_ZavIPJexDeclOpeItfBldr,
                              CreateBOAZavIPJexDeclOpeItfBldrZavIPJexDeclOpeItfBldrImpl);
}
