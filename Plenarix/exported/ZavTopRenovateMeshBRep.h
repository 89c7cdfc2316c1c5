#pragma once
#include <memory>

#include "ZavCell.h"
#include "ZavTopOperator.h"

class ZavDomain;

enum ZavRmbMode : int {
  ZavRmbMode_Default = 0,
  ZavRmbMode_Diagnosis = 1,  // reports on the standard output, gives no body
  ZavRmbMode_Recognition = 2,
  ZavRmbMode_Healing = 3,
  ZavRmbMode_Renovation = 4,  // gives the clean solid
  ZavRmbMode_Defeature = 5,
  ZavRmbMode_Refeature = 6,
};

// What becomes of round faces that are a little off. Planes and cones never move.
enum ZavRmbAdjustMode : int {
  // Each face has the mean geometry of its pieces.
  ZavRmbAdjustMode_None = 0,
  // Faces take over what similar ones around them have in common, whether they still touch their neighbours or not.
  ZavRmbAdjustMode_AtOnce = 1,
  // Fillets are put between their planes again, with a common radius; balls and tori follow them. Not where they run on
  // around more than two openings, as on a block that is rounded all over; and who rests on anything else stays.
  ZavRmbAdjustMode_ByLevel = 2,
  // And axes stand square on the plane at their end.
  ZavRmbAdjustMode_Upright = 3,
  ZavRmbAdjustMode_UprightToo = 4,  // the same
};

// Cleans a solid that was converted from a mesh: planes, cylinders, cones, balls and tori are there, but in pieces and
// a little off. Pieces of one surface become one face, also around openings, and round faces touch their neighbours
// again; where a fillet runs on too far, the short edges at its end go. Triangles on one plane become one face, too,
// also when their corners were rounded or measured; round surfaces under triangles are not looked for. Open skins are
// cleaned, too. The input stays as it is, and the journal names what became of each of its faces.
//
// The result is sound, and encloses what the input does, but for what its pieces lay apart; a warning tells how many
// faces stay in pieces. Whatever cannot be cleaned so is refused: Run throws a platform error that says why, mostly
// "TopOpIntBadTopology" with the faces at fault as its cells, and there is no result. Every mode but diagnosis and
// renovation throws "TopOpIntNotImplemented".
//
// It is switched off until the environment variable ZavRMB_Enabled is set to "Yes"; the error says so. An operator runs
// once.
//
//   std::unique_ptr<ZavTopRenovateMeshBRep> op(ZavCreateTopRenovateMeshBRep(&factory, &topData, solid));
//   op->SetShell(shell);  // solid->GetShell(any of its faces)
//   op->SetMode(ZavRmbMode_Renovation);
//   op->SetAdjustMode(ZavRmbAdjustMode_ByLevel);
//   if (op->Run() == 0) result = op->GetResult();
class ZavTopRenovateMeshBRep : public ZavTopOperator {
 public:
  ZavTopRenovateMeshBRep(ZavGeoFactory* factory, const ZavTopData& data, std::unique_ptr<ZavExtTopOperator> extension);
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  static const ZavString* GetDefaultOperatorId();
  const ZavString* GetKindIdentifier() const override { return GetDefaultOperatorId(); }
  ZavExtHoxReplay* IsRecordable(short& first, short& second) override;
  // "TopOpInWarningFacesInPieces", with their number, when faces could not be joined; its diagnosis holds them as a
  // body.
  std::unique_ptr<ZavTopOpInError> GetWarning() const override;

  // Each throws "TopOpIntInvalidInput" for a value that is refused, and changes nothing then.
  void SetShell(ZavDomain* shell);                        // the one to treat; once, and needed
  void SetMode(ZavRmbMode mode);                          // default: ZavRmbMode_Default, which is not supported
  void SetAdjustMode(ZavRmbAdjustMode mode);              // default: none; once
  void SetFacesToIgnore(const ZavListPtrZavFace& faces);  // never adjusted, though still one with their pieces; once
  void SetFacesToIgnore(ZavListPtrZavFace& faces) {       // takes what stands twice out of the caller's list as well
    faces.RemoveDuplicates();
    SetFacesToIgnore(std::as_const(faces));
  }
  // How far round faces may come off neighbours that they touched: default ten times the resolution, which is the
  // least. A run that needs more throws "TopOpIntBadTopology".
  void SetGapCreationTolerance(double tolerance);
  void SetAdjustLinTolerance(double tolerance);  // how far apart axes may lie to be one; same default
  void SetAdjustAngTolerance(double degrees);    // how far they may lean; default 0.2, at least 0.0999
  void AllowUsageOfCanonicalDirections();        // axes nearly along x, y or z are put there; default: not
};

ZavHoxVirtualMetaClass& ZavTopRenovateMeshBRep_MetaClass();

// Null without factory, data or body. A body of triangles throws "TopOpIntNotImplemented".
ZavTopRenovateMeshBRep* ZavCreateTopRenovateMeshBRep(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body);
// An operator as another one has recorded it. Null when shell or faces are missing; throws for settings that are
// refused.
std::unique_ptr<ZavTopRenovateMeshBRep> ZavLoadRenovateMeshBRep(ZavMathStream& stream, double scale = 1);
