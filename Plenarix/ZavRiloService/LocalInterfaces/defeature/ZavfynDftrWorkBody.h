#pragma once
#include <utility>

#include "ChangeReport.h"
#include "ZavLiveBody.h"
#include "ZavWallAnalyzer.h"
#include "ZavfynDftrElement.h"

// One body of a run: the prepared input, a step on the way, or the result.
class ZavfynDftrWorkBody : public ZavfynDftrElement {
 public:
  static constexpr auto InChain = ZavfynDefeatureContext::WorkBody;
  enum Status { Initial, Intermediate, Defeatured };

  ZavfynDftrWorkBody(ZavfynDefeatureContext& context, ZavPersistentBody* body, Status status = Intermediate)
      : ZavfynDftrElement(context, InChain), _Body(body), _Status(status) {}

  Status GetStatus() const { return _Status; }
  void SetStatus(Status status) { _Status = status; }
  ZavPersistentBody* GetPersistentBody() const { return _Body; }
  ZavBody* GetBody() const { return _Body->GetBody(); }
  ZavLiveBody* GetLiveBody() const { return ZavLiveBody::GetLiveBody(GetBody()); }

  ZavWallAnalyzer& GetWalls();
  double GetThicknessBound();  // of what counts as a wall when the caller does not say
  // Whether the part is a thin wall, and the feature lies where its two sides end beside each other.
  bool IsRimOfWall(const ZavDeclarativeManifold& feature);

  // Those of the faces that hang together with one on which fillets or chamfers lean that stay: these have to come off
  // for a while.
  ZavListPtrZavFace GetFacesUnderRibbons(const ZavListPtrZavFace& faces) const;

  // Rounds and chamfers along edges that only these faces have.
  ZavListPtrZavFace GetRibbonsOn(const ZavListPtrZavFace& faces) const;

  // Faces that were to go, and took others with them: they keep what is tried together with them.
  const ZavListPtrZavFace& GetFacesTakingOthers() const { return _TakingOthers; }
  // After an attempt that failed because of them: what would have gone without doing so. Once for each attempt.
  ZavListPtrZavFace TakeHarmless() { return std::exchange(_Harmless, {}); }

  // Each null when it cannot be done, or when faces would be lost that nobody asked for. Faces that cannot go stay.
  // Touches nothing but the faces around: fast. `quick`: also where that is in vain, as only the plain way is tried.
  ZavfynDftrWorkBody* CloseOver(const ZavListPtrZavFace& faces, bool quick = false);
  // The same with the rounds and chamfers along edges that only these faces have. Those that went on from there get a
  // corner.
  ZavfynDftrWorkBody* CloseWithRibbons(const ZavListPtrZavFace& faces, bool quick = false);
  // Ribbons beside the faces come off and return; straight, they stay on.
  ZavfynDftrWorkBody* Erase(const ZavListPtrZavFace& faces, bool straight);
  // As features: what hangs together, as the sides of a pocket or of a rib, is put upright together.
  ZavfynDftrWorkBody* RemoveDrafts(const ZavListPtrZavManifold& drafts, bool straight);
  // One wall after the other turns about its neutral faces.
  ZavfynDftrWorkBody* Straighten(const ZavListPtrZavFace& drafted, const ZavListPtrZavFace& neutral,
                                 const ZavMathDirection& pulling);
  ZavfynDftrWorkBody* Round(const std::vector<std::pair<ZavListPtrZavEdge, double>>& edges);  // with these radii
  // The faces beside these edges, and the edges that meet at these vertices, become one.
  ZavfynDftrWorkBody* MergeAcross(const ZavListPtrZavCell& cells);
  ZavfynDftrWorkBody* Heal(const ZavListPtrZavEdge& edges,
                           const ZavListPtrZavVertex& vertices);  // see ZavTopHealOperator
  ZavfynDftrWorkBody* ReplaceSurfaces(const std::vector<std::pair<ZavFace*, ZavSurface*>>& changes);
  // A body that was made from this one by other means. Null, and removed, when it has lost others than these faces.
  ZavfynDftrWorkBody* Accept(const ZavListPtrZavFace& mayGo, ZavPersistentBody* edited);

 private:
  template <class Create>
  ZavfynDftrWorkBody* Run(const ZavListPtrZavFace& mayGo, const Create& create);
  bool HasCommonWalls() const;
  bool IsRight(const ZavListPtrZavFace& mayGo, const ChangeReport& change);
  ZavListPtrZavFace GetLedgesAlone(const ZavListPtrZavFace& faces, const ChangeReport& change) const;
  ZavListPtrZavFace GetFacesOfHalves(const ChangeReport& change) const;
  void NoteTakingOthers(const ZavListPtrZavFace& faces, const ChangeReport& change);
  bool BreaksThrough(const ZavListPtrZavFace& erased, const ChangeReport& change) const;
  ZavListPtrZavFace GetRibbonsOn(const ZavListPtrZavFace& erased, const ZavListPtrZavFace& lost) const;
  bool HaveCorners(const ZavListPtrZavFace& ribbons, const ChangeReport& change) const;
  bool HasLostOthers(const ZavListPtrZavFace& faces, const ChangeReport& change) const;
  bool HasRunAway(const ChangeReport& change) const;

  ZavPersistentBody* _Body;
  Status _Status;
  std::unique_ptr<ZavWallAnalyzer> _Walls;
  ZavListPtrZavFace _TakingOthers, _Harmless;
};
