/*
 * Puts the refeature implementation behind a ZavTopOperator and passes the calls of its users on
 * to it. ZavCreateRefeatureOpe builds the pair, and the static_casts in the methods rely on that:
 * they take the extension to be a ZavHoxRefeatureImpl without asking. Where there is no extension,
 * ZavHoxnull is called and the getters return null.
 */
#include "ZavRefeatureOpe.h"

#include "ZavGetFunctionAddress.h"
#include "ZavHoxRefeatureImpl.h"
#include "ZavHoxnull.h"

ZavRefeatureOpe::ZavRefeatureOpe(ZavGeoFactory* factory, const ZavTopData& data,
                                 std::unique_ptr<ZavExtTopOperator> implementation)
    : ZavTopOperator(factory, data, std::move(implementation)) {}

ZavHoxVirtualMetaClass& ZavRefeatureOpe::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRefeatureOpe", &ZavTopOperator::StaticMetaClass());
  return metaClass;
}

void ZavRefeatureOpe::PreferRevolveThanExtrude(bool prefer) {
  auto* implementation = static_cast<ZavHoxRefeatureImpl*>(RequireExtensible());
  implementation ? implementation->PreferRevolveThanExtrude(prefer) : ZavHoxnull();
}

ZavIPJexFeatureTree* ZavRefeatureOpe::GetFeatureTree() const {
  const auto* implementation = static_cast<ZavHoxRefeatureImpl*>(RequireExtensible());
  return implementation ? implementation->GetFeatureTree() : (ZavHoxnull(), nullptr);
}

const QelCADFeatureTree* ZavRefeatureOpe::GetQelFeatureTree() const {
  const auto* implementation = static_cast<ZavHoxRefeatureImpl*>(RequireExtensible());
  return implementation ? implementation->GetQelFeatureTree() : (ZavHoxnull(), nullptr);
}

ZavRefeatureOpe* ZavCreateRefeatureOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
  // The data is dereferenced below, so a null argument has to end here.
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  return new ZavRefeatureOpe(factory, *data, std::make_unique<ZavHoxRefeatureImpl>(factory, *data, body));
}

HRESULT GetZavBodyFromFeatureTree(ZavIPJexFeatureTree* tree, ZavGeoFactory* factory, ZavBody*& body) {
  using Rebuild = HRESULT(ZavIPJexFeatureTree*, ZavGeoFactory*, ZavBody*&);
  // The function is looked up by name at run time, and E_FAIL tells that it was not found. The
  // cast checks nothing, so Rebuild has to match the signature of what is exported under that
  // name.
  auto* rebuild = reinterpret_cast<Rebuild*>(ZavGetFunctionAddress("ZavRefeatureTestFrame", "RunFeatureTreeToZavBody"));
  return rebuild ? rebuild(tree, factory, body) : E_FAIL;
}
