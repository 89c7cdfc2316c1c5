#pragma once
#include <memory>
#include <vector>

#include "ZavBodyOperator.h"
#include "ZavIPJexContextualFeatureFollower.h"
#include "ZavPersistentCell.h"

class ZavRemoveFeatureResultData;
class ZavRiloInfra;

// Takes the fillets and chamfers of a plain body off whose sizes lie within some limits, and remembers them one by one:
// ZavContextualRedoOpe tells where each would go on the body without them, or on one that was made from that. The
// result is null when no feature qualifies.
//
// Sizes are of constant fillets with circular sections and of chamfers by two lengths or by length and angle; others
// stay on the body and are named in a warning, as drafts are, rounds that lean on nothing but each other, and what may
// be a chamfer but takes more of a side than it leaves. What was found is told on the standard output.
//
//   auto op = ZavCreateContextualRemoveOpe(&factory, &data, body);
//   op->SetFilletRadiusInterval(2, 5);
//   op->Run();
//   ZavBody* sharp = op->GetBodyWithoutContextuals();
//   op->GetContextualFeatureFollowers(followers);
class ZavContextualRemoveOpe : public ZavBodyOperator {
 public:
  using Followers = std::vector<ZavIPJexContextualFeatureFollower*>;
  ZAV_META_CLASS(ZavContextualRemoveOpe, ZavBodyOperator)
  ZavContextualRemoveOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body);
  ~ZavContextualRemoveOpe() override;

  // A bound of 0 or less is none. Default: none.
  void SetFilletRadiusInterval(double min, double max) { _Radii = {min, max}; }
  void SetChamferChordLengthInterval(double min, double max) { _Lengths = {min, max}; }

  ZavBody* GetBodyWithoutContextuals() const { return _Result; }
  // The last feature that came off first. They stay the operator's.
  void GetContextualFeatureFollowers(Followers& followers) const;
  // Each replaces the list by faces of the body as it was recognised, which shares those of the input. Corners that
  // went with their fillets count as fillets. Drafts always stay.
  void GetRemovedFilletFaces(ZavListPtrZavFace& faces) const { faces = _Removed[0]; }
  void GetRemovedChamferFaces(ZavListPtrZavFace& faces) const { faces = _Removed[1]; }
  void GetRemovedDraftFaces(ZavListPtrZavFace& faces) const { faces.RemoveAll(); }
  void GetUnRemovedFilletFaces(ZavListPtrZavFace& faces) const { faces = _Unremoved[0]; }
  void GetUnRemovedChamferFaces(ZavListPtrZavFace& faces) const { faces = _Unremoved[1]; }
  void GetUnRemovedDraftFaces(ZavListPtrZavFace& faces) const { faces.RemoveAll(); }

 protected:
  ZavBody* Compute() override;

 private:
  struct Interval {
    double min = -1, max = -1;
    bool Contains(double size) const { return (min <= 0 || size >= min) && (max <= 0 || size <= max); }
  };
  ZavBody* Recognise() const;
  struct Selection;
  Selection SelectFaces(const ZavBody& body) const;
  void WarnOfKept(const ZavListPtrZavFace& faces);
  ZavBody* Remove(ZavBody* recognised, const ZavListPtrZavFace& all, ZavRemoveFeatureResultData& outcome);
  std::pair<int, int> KeepFollowers();

  ZavBody* _Input;
  ZavBody* _Result = nullptr;
  Interval _Radii, _Lengths;
  std::unique_ptr<ZavRiloInfra> _Infra;  // of the last run
  std::vector<std::unique_ptr<ZavIPJexContextualFeatureFollower>> _Followers;
  ZavListPtrZavFace _Removed[2], _Unremoved[2];  // of fillets, of chamfers
};

// Null, and noted, when something is missing.
std::unique_ptr<ZavContextualRemoveOpe> ZavCreateContextualRemoveOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                     ZavBody* body);
