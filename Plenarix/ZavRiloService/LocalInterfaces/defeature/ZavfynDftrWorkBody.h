#pragma once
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

  // The same body without these faces, as far as they can go. Null when none can, or when others would be lost with
  // them. Straight: what rests on them is left as it is, instead of being taken off and rebuilt.
  ZavfynDftrWorkBody* Erase(const ZavListPtrZavFace& faces);

 private:
  ZavPersistentBody* RunErase(const ZavListPtrZavFace& faces, bool straight) const;
  bool HasLostOthers(const ZavListPtrZavFace& faces, ZavPersistentBody* after) const;

  ZavPersistentBody* _Body;
  Status _Status;
  std::unique_ptr<ZavWallAnalyzer> _Walls;
};
