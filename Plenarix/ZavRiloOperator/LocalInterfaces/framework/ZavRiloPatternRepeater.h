#pragma once
#include <map>
#include <utility>
#include <vector>

#include "ZavCellManifoldPatternNavigator.h"
#include "ZavHoxJournalList.h"
#include "ZavPersistentCell.h"

class ZavfynPersistentContext;
class ZavRiloInfra;

// Puts copies of one instance of a pattern in the places of the others, or in new ones, with the fillets and chamfers
// that rest on it. The copies take over who the old instances were, so that the pattern is still known.
//
//   ZavRiloPatternRepeater repeater(pattern, input, 0, context);
//   if (repeater.RemoveOthers(edited)) result = repeater.Repeat({{1, toFirst}, {2, toSecond}});
class ZavRiloPatternRepeater {
 public:
  using Places = std::vector<std::pair<short, ZavMathTransformation>>;  // instances, with their way from the model

  // The pattern is that of the input; the model one of its instances.
  ZavRiloPatternRepeater(const ZavCellManifoldPatternNavigator& pattern, ZavPersistentBody* input, short model,
                         ZavfynPersistentContext* context)
      : _Pattern(pattern), _Input(input), _Model(model), _Context(context) {}

  // On a body that came from the input. False when they cannot go.
  bool RemoveOthers(ZavPersistentBody* body);
  // Whether a copy would stand on the body with its whole border, beside the model or overlapping it. The mouth of a
  // hole may hang over a pocket, and walls may get longer or shorter where the body leans or has a step.
  bool HasPlace(const ZavMathTransformation& way);
  // Null when it fails. The model leaves its place when it has another one among these, or when it is to go.
  ZavPersistentBody* Repeat(const Places& places, bool modelLeaves = false);
  // What the copies and the model are in the repeated body or in one that came from it, by instance.
  std::map<short, ZavListPtrZavFace> GetInstances(ZavPersistentBody* body) const;

 private:
  ZavRiloInfra& GetInfra() const;
  bool Refuse(const ZavListPtrZavFace& faces) const;
  ZavPersistentBody* Without(const ZavListPtrZavFace& faces, ZavPersistentBody* body) const;
  ZavListPtrZavFace FindRims() const;
  bool HasRimsAtOtherLevels() const;
  bool ReachesGround(const ZavListPtrZavFace& model, const ZavListPtrZavEdge& foot,
                     const ZavMathTransformation& way) const;
  void FollowEdges(ZavHoxJournalList::Images faces, ZavPersistentBody* repeated, ZavHoxJournalList& inPlace) const;
  ZavListPtrZavFace OtherSides(const ZavListPtrZavFace& faces) const;  // of walls, in the input
  ZavListPtrZavFace Follow(const ZavListPtrZavFace& faces, ZavPersistentBody* from, ZavPersistentBody* to) const;

  const ZavCellManifoldPatternNavigator& _Pattern;
  ZavPersistentBody* _Input;
  short _Model;
  ZavfynPersistentContext* _Context;
  ZavPersistentBody* _Alone = nullptr;  // with the model only
  ZavPersistentBody* _Bare = nullptr;   // without it, where somebody had to ask
  ZavListPtrZavFace _ModelFaces;        // there
  ZavListPtrZavFace _OtherSides;        // of the walls that they belong to, as the outside of a tube around a hole
  ZavListPtrZavFace _Rims;              // there, between the walls of the model and the ground
  std::map<short, ZavListPtrZavPersistentFace> _Instances;
};
