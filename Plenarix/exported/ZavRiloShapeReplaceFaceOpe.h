#pragma once
#include <memory>

#include "ZavBody.h"
#include "ZavHoxJournalList.h"
#include "ZavRiloShapeModifyFaceOperator.h"

class ZavRiloInfra;

// Puts skins in the place of faces: a new top of any shape, also one far above or below the old one. The faces around
// it are extended or trimmed up to the skin; fillets and chamfers between them come back, and other instances of a
// pattern get skins of their own. Fillets and chamfers that end on a face are lost, with a warning, when the skin lies
// beyond their other end. On an open skin, free borders stand where they were, seen along a wall on them. A skin that
// does not reach across the body is refused: Run answers non-zero, there is no result, and the input is as it was.
//
//   const ZavTopData data;
//   auto op = ZavCreateRiloShapeReplaceFaceOpe(&factory, &data, body, {top});
//   op->SetSubstituteSkin(skin);
//   if (op->Run() == 0) result = op->GetResult();
class ZavRiloShapeReplaceFaceOpe : public ZavRiloShapeModifyFaceFront<ZavRiloShapeReplaceFaceOpe> {
 public:
  static constexpr const char* Name = "ZavRiloShapeReplaceFaceOpe";
  using ZavRiloShapeModifyFaceFront::ZavRiloShapeModifyFaceFront;
  static const ZavString& GetDefaultOperatorId();

  // --- Skins; some of their faces may do. The last one counts ---------------------------------------------------
  // A journal that leads from the faces to those of the skin tells which face gets which surface: they stay the same
  // faces then.
  void SetSubstituteSkin(ZavBody* skin, const ZavHoxJournalList* journal = nullptr,
                         const ZavListPtrZavFace* skinFaces = nullptr);  // for the faces given at creation
  void SetSubstituteSkin(ZavPersistentBody* skin, const ZavHoxJournalList* journal = nullptr,
                         const ZavListPtrZavFace* skinFaces = nullptr);
  // For further faces. False when there is no skin.
  bool AppendReplaceFaceInputData(const ZavListPtrZavFace& faces, ZavBody* skin,
                                  const ZavListPtrZavFace* skinFaces = nullptr,
                                  const ZavHoxJournalList* journal = nullptr);
  bool AppendReplaceFaceInputData(const ZavListPtrZavFace& faces, ZavPersistentBody* skin,
                                  const ZavListPtrZavFace* skinFaces = nullptr,
                                  const ZavHoxJournalList* journal = nullptr);

  // --- Options, off by default ----------------------------------------------------------------------------------
  void SetNeedLaydownInitMode(bool need);   // skins are made long enough for the body first
  void SetTrustMatterSideMode(bool trust);  // the normals of the skins point out of the material
};

std::unique_ptr<ZavRiloShapeReplaceFaceOpe> ZavCreateRiloShapeReplaceFaceOpe(ZavGeoFactory* factory,
                                                                             const ZavTopData* data, ZavBody* body,
                                                                             const ZavListPtrZavFace& faces);
// On a body of a larger edit.
std::unique_ptr<ZavRiloShapeReplaceFaceOpe> ZavCreateRiloShapeReplaceFaceOpe(ZavGeoFactory* factory,
                                                                             const ZavTopData* data,
                                                                             ZavPersistentBody* body,
                                                                             const ZavListPtrZavFace& faces,
                                                                             ZavRiloInfra& infra);

// From a record; null when it cannot be read. The stream's replay object keeps the recorded bodies.
std::unique_ptr<ZavRiloShapeReplaceFaceOpe> ZavLoadRiloShapeReplaceFace(ZavMathStream& stream, double scale = 1);
