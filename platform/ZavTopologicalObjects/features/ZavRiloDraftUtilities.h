#pragma once
#include "HRESULT.h"
#include "ZavManifold.h"

class ZavJexSpecInfra;
class ZavSurface;

// What operators ask of the drafts of a live body. Angles in radians.
class ZavRiloDraftUtilities {
 public:
  // True, and the values filled, when an edit changes the draft.
  static bool GetTargetDraftValues(const ZavDraftManifold* draft, ZavMathDirection& pulling, double& angle,
                                   int numOperatorId, const ZavJexSpecInfra* specInfra);

  // How a draft is taken off again: the direction and the angle that its faces had before it. Recorded by whoever
  // drafts.
  static bool IsRemoveDraftDataSet(const ZavDraftManifold* draft);
  static bool GetRemoveDraftData(const ZavDraftManifold* draft, ZavMathDirection& direction, double& angle);
  static void SetRemoveDraftData(ZavDraftManifold* draft, const ZavMathDirection& direction, double angle);
  // Read off a face that still stands as the drafted ones did.
  static bool ComputeRemoveDraftData(const ZavBody* body, const ZavFace* face, ZavMathDirection& direction,
                                     double& angle);

  // Appends the fillets beside a draft that were drafted with it: round corners that get narrower as the walls lean.
  static void GetRoundsLeaningWith(const ZavListPtrZavFace& sides, const ZavMathDirection& pulling, const ZavBody* body,
                                   ZavListPtrZavDeclarativeManifold& rounds);
  // Only those between two of the sides.
  static void GetRoundsLeaningBetween(const ZavListPtrZavFace& sides, const ZavMathDirection& pulling,
                                      const ZavBody* body, ZavListPtrZavDeclarativeManifold& rounds);
  static void GetRoundsDraftedWith(const ZavDraftManifold* draft, const ZavBody* body,
                                   ZavListPtrZavDeclarativeManifold& rounds);

  // Faces that could be the hinge: neighbours that cross the pulling direction. E_FAIL when the body does not hold the
  // draft.
  static HRESULT GetNeutralCandidates(const ZavBody* body, const ZavDraftManifold* draft,
                                      ZavListPtrZavCellManifold& candidates);

  // Axis and half angle; false for anything but a cone. A cylinder is a cone without angle when `alsoCylinder`.
  static bool GetConeInfo(const ZavSurface* surface, ZavMathDirection& axis, double& angle, bool alsoCylinder = false);
};
