#pragma once
#include "QelDigitizationExtrude.h"
#include "ZavBody.h"
#include "ZavRefeatureProfiles.h"

// Candidates that cut the body with an open surface and take away what lies beyond it: they explain faces at which
// recognised pads and shafts end without making them.
class ZavRefeatureSplits {
 public:
  // `profiles` makes the sketches and shall outlive the object.
  ZavRefeatureSplits(ZavBody* body, ZavGeoFactory* factory, ZavRefeatureProfiles& profiles)
      : _Body(body), _Factory(factory), _Profiles(profiles) {}
  ~ZavRefeatureSplits();
  ZavRefeatureSplits(const ZavRefeatureSplits&) = delete;

  // The walls of a pad or shaft: where faces that do not lie square to the direction close them at an end, these are
  // split off.
  void AddPad(const ZavListPtrZavFace& walls, const ZavMathVector& direction);
  // Where a shaft that turns only in part begins and ends.
  void AddLimits(const ZavListPtrZavFace& limits);
  // Faces that pockets, holes and grooves make. No further splits are sought there.
  void AddCut(const ZavListPtrZavFace& faces) { _CutFaces.AppendIfAbsent(faces); }

  // Appends a split for every set of faces that one surface makes. With "K3R_RecogMoreSplits", faces that nothing else
  // explains get splits right through the body, too.
  void RecognizeSurfacicFeatures(QelCandidateList& candidates);
  // Right through the body, along the largest flat ones of some faces, whatever was put on beyond them afterwards.
  void RecognizeFlatCuts(const ZavListPtrZavFace& faces, QelCandidateList& candidates);
  const QelCandidateList& GetExtraCandidates() const { return _Extra; }

 private:
  void AddFaceSet(const ZavListPtrZavFace& faces);
  bool IsValidSetForSplitCandidate(const ZavListPtrZavFace& faces, const ZavListPtrZavFace& walls) const;
  bool IsAnyOuterBoundaryEdgeConcave(const ZavFace* face) const;
  void RecognizeMoreSplits();

  // `reach` is how far the surface goes on beyond the faces, each way.
  void RecognizeSplit(const ZavListPtrZavFace& faces, double reach, QelCandidateList& candidates);
  void RecognizePlanarExtrude(const ZavListPtrZavFace& faces, double reach, QelCandidateList& candidates);
  void RecognizeSurfacicExtrude(const ZavListPtrZavFace& faces, double reach, QelCandidateList& candidates);
  void AddCandidate(ZavBody* wire, const ZavMathVector& direction, double height, double reach,
                    const ZavListPtrZavFace& faces, QelCandidateList& candidates);

  ZavBody* _Body;
  ZavGeoFactory* _Factory;
  ZavRefeatureProfiles& _Profiles;
  std::vector<ZavListPtrZavFace> _FaceSets;
  ZavListPtrZavFace _CutFaces, _SplitFaces;  // made by cuts; made by splits found so far
  ZavListPtrZavFace _Limits;                 // of shafts that turn in part
  QelCandidateList _Extra;
  ZavListPtrZavBody _TemporaryBodies;
};
