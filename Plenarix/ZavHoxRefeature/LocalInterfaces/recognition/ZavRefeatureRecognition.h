#pragma once
#include <optional>

#include "QelDigitizationExtrude.h"
#include "QelDigitizationRevolve.h"
#include "ZavBody.h"
#include "ZavDRepNavigatorInterface.h"
#include "ZavFormRecognition.h"
#include "ZavRefeatureSplits.h"
#include "ZavTopConstructionElementsForFeature.h"
#include "ZavTopWithoutThreads.h"

class ZavFormManifoldCreator;

// Finds the features that a solid may have been built with: candidates, of which several may explain the same faces.
// Owns the bodies and the navigators that the candidates refer to.
class ZavRefeatureRecognition {
 public:
  // `sag` is how far a sketch may lie from the edges of the solid.
  ZavRefeatureRecognition(ZavBody* body, ZavGeoFactory* factory, const ZavTopData& data, double sag);
  ~ZavRefeatureRecognition();
  ZavRefeatureRecognition(const ZavRefeatureRecognition&) = delete;

  // Which triangles of the mesh each face has, from the first to before the last. Candidates then tell, with
  // "K3R_SKETCH_AND_UPTO", on which ones they begin and end. Default: none.
  using Triangles = std::vector<std::pair<ZavFace*, std::pair<unsigned, unsigned>>>;
  void SetTriangles(const Triangles& triangles) { _Triangles = triangles; }

  // Slots, steps and bevels that are open at a side take long in large bodies, whose layers and pieces tell them, too.
  void RecognizeAllFeatures(bool findsOpen = true);
  // Afterwards, for a body that these do not make: what may be a rib or only what cuts have left. False for none.
  bool RecognizeWiderRibs();
  // Rounded and bevelled edges, each for itself, and what was turned among flat sides. False for none.
  bool RecognizeSmallSteps();
  // The body without its rounds, bevels and side holes, as a stack of layers. False for none.
  bool RecognizeStack();
  // The whole body as it looks along one direction, each in its place in the order. False for none.
  bool RecognizeRelief();
  std::size_t CountRelief() const { return _Known->CountRelief(); }
  // What is between a body that is nearly right and this one. False for none.
  bool RecognizeDifferences(const ZavBody& made, bool atFreeForms);
  // And for one that these do not explain: rougher candidates, which would only compete with better ones
  // elsewhere. False when there are none. "K3R_AdvancedPadRecog_1" and "K3R_AdvancedPocketRecog_1" look for layers at
  // once, along all directions.
  bool RecognizeMore(const ZavListPtrZavFace& unexplained);
  // Where an extrusion of the whole body and a revolution explain the same faces, one of them goes.
  void UpdateFeaturesListBasedOnPreference(bool preferExtrude);
  // A pad whose edges are rounded or bevelled goes when one shaft has all of it, the roundings and bevels too.
  void RemoveRedundantExternalPadsWithDeco();

  // What cuts a thread into the body, to follow on its other features; null where its profile is none. Takes its
  // bodies.
  std::shared_ptr<QelCADProfileSurface> CreateThread(const ZavTopWithoutThreads::Thread& thread);

  const QelCandidateList& GetCandidates() const { return _Candidates; }
  const QelCandidateList& GetExtraSplits() const { return _Splits.GetExtraCandidates(); }  // tried on the finished tree
  double GetSmallestExtrudeLength() const { return _SmallestExtrudeLength; }               // -1 when there is none

 private:
  using Elements = ZavTopConstructionElementsForFeature;
  using Agents = std::vector<std::unique_ptr<ZavFormManifoldCreator>>;

  // All kinds of features; with a direction only pads that reach through the body along it, and with one of the flags
  // only layers of the body across it.
  void RecognizeFeatures(const ZavMathDirection* direction, bool advancedPads = false, bool advancedPockets = false);
  void RecognizeWith(Agents agents, bool isDirected);
  void RecognizeNotch(const ZavCellManifoldNotchNavigatorInterface& notch, Elements& elements);
  void RecognizeShaftOrGroove(const ZavCellManifoldShaftsAndGroovesNavigatorInterface& turned, Elements& elements);
  void RecognizePadOrPocket(const ZavCellManifoldPadPocketNavigatorInterface& form, bool isDirected,
                            Elements& elements);
  void RecognizeHole(ZavHoleNavigator& hole, Elements& elements);
  // Pads whose foot nothing tells, by a flat top across the direction with walls all around that go down from it.
  void CreateZezExtrudeWithSetOfFaces(ZavFace* top, const ZavMathDirection& direction) {
    RecognizeOnFlatFace(top, GetWallsAround(top, direction, 1, true), false);
  }
  // Pockets that stand open at a side, by a flat floor across the direction and the walls that rise from it.
  void FindAndCreatePocketWithPlanarSupport(ZavFace* floor, const ZavMathDirection& direction) {
    RecognizeOnFlatFace(floor, GetWallsAround(floor, direction, -1, false), true);
  }
  // Faces that run along the direction and meet the flat face in edges of one convexity; with `isClosed` all do, or
  // there are none.
  ZavListPtrZavFace GetWallsAround(const ZavFace* face, const ZavMathDirection& direction, int convexity,
                                   bool isClosed);
  void RecognizeOnFlatFace(ZavFace* face, const ZavListPtrZavFace& walls, bool removes);
  ZavBody* CopyRim(ZavFace* face);
  void SetFacesOn(QelDigitizationExtrude& candidate) const;  // those that lie on its surface
  // The whole body as a pad with its own outline, for one of which recognised features explain less than half.
  bool ShouldWeCheckSilhouetteBasedPads() const;
  void RecognizeSilhouettePad(const ZavMathDirection& direction);

  // Lets a pad or pocket begin and end at the surfaces that bound it.
  void SetEnds(QelDigitizationExtrude& candidate, Elements& elements);
  std::shared_ptr<QelCADProfileSurface> CreateSheet(const Elements::End& end);
  ZavBody* TakeBoundary(ZavBody* skin);
  ZavBody* ProfileOf(const ZavFormNavigator& feature, Elements& elements);
  // Null, and no candidate, for a profile from which nothing can be swept.
  std::shared_ptr<QelDigitizationExtrude> AddExtrude(const ZavFormNavigator& feature, ZavBody* profile, bool removes,
                                                     const std::string& name = "") {
    return AddExtrude(feature.GetAxis().GetDirection(), feature.GetDepth(), profile, removes, name);
  }
  std::shared_ptr<QelDigitizationExtrude> AddExtrude(const ZavMathDirection& direction, double depth, ZavBody* profile,
                                                     bool removes, const std::string& name = "");
  std::shared_ptr<QelDigitizationRevolve> AddRevolve(const ZavMathLine& axis, ZavBody* profile, bool removes);
  void NoteLength(double length);
  void NoteLimits(const ZavFormNavigator& feature, QelDigitizationProfileShape& candidate) const;

  // --- Candidates that compete: ZavRefeatureRecognitionChoice.cpp -----------------------------------------------
  static constexpr auto Add = QelDigitizationProfileShape::Add, Remove = QelDigitizationProfileShape::Remove;
  static ZavListPtrZavFace GetFacesOf(const QelCADFeature& candidate);
  static bool IsSameSolid(const QelDigitizationExtrude& first, const QelDigitizationExtrude& second);
  // Of extrusions that make the same block the one along most holes and pockets, else the shortest.
  void KeepOneOfEqualPads();
  template <class Visit>
  void ForPadsAndRevolutions(const Visit& visit) const;  // every pair of an external pad and a revolution
  bool HaveSameWalls(const ZavListPtrZavFace& first, const ZavListPtrZavFace& second) const;
  void Drop(const QelCandidateList& dropped);
  // Faces that candidates explain: those of one kind, or all.
  ZavListPtrZavFace GetExplainedFaces(std::optional<QelDigitizationProfileShape::ActionType> type = {}) const;

  ZavBody* _Body;
  ZavGeoFactory* _Factory;
  ZavRefeatureProfiles _Profiles;
  ZavRefeatureSplits _Splits;
  std::shared_ptr<ZavFormRecognition> _Known;
  double _Size;  // of the body, from corner to corner
  Triangles _Triangles;
  std::vector<ZavMathDirection> _Pilots;  // along which parts of the body were extruded, the largest walls first
  bool _FindsOpen = true;
  QelCandidateList _Candidates, _NotPreferredPads;
  ZavListPtrZavFace _Walls;  // extruded and turned faces of all features found
  double _SmallestExtrudeLength = -1;
  ZavListPtrZavBody _TemporaryBodies;
  std::vector<ZavDRepNavigatorInterface::Groups> _Navigators;
};
