#include "ZavfynDftrFeatureRecognizer.h"

#include "ZavDefeatureImpl.h"
#include "ZavPersistentCellInfra.h"

ZavfynDftrFeatureRecognizer::ZavfynDftrFeatureRecognizer(ZavfynDftrWorkBody& body, ZavfynDftrFeatureKind kind)
    : ZavfynDftrElement(body.GetDefeatureContext(), InChain), _Body(body), _Kind(kind) {
  const ZavDefeatureImpl& owner = GetDefeatureContext().GetOwner();
  _Filters = owner.GetFilters(static_cast<int>(kind) + 1);
  _Frozen = owner.GetStoppingFacesIn(body.GetPersistentBody());
  _Picked = ZavfynDftrFaceToRemove::GetFaces(GetDefeatureContext(), body.GetPersistentBody(),
                                             [](const auto& face) { return !face.IsPropagated(); });
}

void ZavfynDftrFeatureRecognizer::Record(const Faces& faces) {
  ZavfynDefeatureContext& context = GetDefeatureContext();
  ZavListPtrZavPersistentFace identities;
  context.GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(faces, _Body.GetPersistentBody(), identities);
  ZavListPtrZavfynDftrFaceToRemove toRemove;
  for (ZavPersistentFace* face : identities)
    toRemove.Append(ZavfynDftrFaceToRemove::FindOrCreate(context, face, false));
  toRemove.RemoveDuplicates();
  if (!toRemove.IsEmpty()) new ZavfynDftrRecognizedFeature(context, _Kind, toRemove);  // the chain owns it
}
