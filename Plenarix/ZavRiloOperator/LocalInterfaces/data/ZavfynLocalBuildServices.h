#pragma once
#include <memory>

#include "ZavHoxJournalList.h"
#include "ZavPersistentCell.h"

class ZavfynPersistentContext;
class ZavMathBox;
class ZavPersistentCellInfra;

// Edits a zone of a body instead of all of it: takes the zone out as a skin of its own, and joins it with the untouched
// rest once it was edited. Level 29 of the project says how; 0 switches it off:
//
//   1 to 10   the zone alone, for previews: the form that holds the faces (1) or what lies around them
//   11 to 16  the edited zone takes its old place in the body; at 12 both are cut where they meet now, at 15 features
//             return in the last run only
//   17, 18    the same with what else the edit has changed; the zone is declared, or taken from the body without its
//             features
//
//   ZavPersistentBody* zone = services.CreateLocalResult(input, picked);  // null: edit the whole body
//   ...                                                                   // `edited` is made from the zone
//   result = services.CreateGlobalResult(edited, journal);                // null: the edit did not stay inside
class ZavfynLocalBuildServices {
 public:
  using Faces = ZavListPtrZavFace;

  // Both outlive the services.
  ZavfynLocalBuildServices(ZavPersistentBody* input, ZavfynPersistentContext* context);
  ~ZavfynLocalBuildServices();
  ZavfynLocalBuildServices(const ZavfynLocalBuildServices&) = delete;
  ZavfynLocalBuildServices& operator=(const ZavfynLocalBuildServices&) = delete;

  ZavPersistentBody* GetInputPersistentBody() const { return _Input; }
  ZavfynPersistentContext* GetPersistentContext() const { return _Context; }
  ZavPersistentCellInfra* GetPersistentCellInfra() const;

  static int GetLevel();  // without its sign
  static constexpr int FirstLevelThatJoins = 11, LevelThatCuts = 12, LevelWithPlainPreviews = 15,
                       LevelWithDeclaredZone = 17, LevelWithBaredZone = 18;
  bool TakesZoneFromBaredBody() const;
  // A zone misses cells that the checks of a whole body expect; they stay silent where it comes from the bared body.
  class SilentChecks {
   public:
    explicit SilentChecks(const ZavfynLocalBuildServices* services);  // null: nothing happens
    ~SilentChecks();

   private:
    ZavPersistentCellInfra* _Infra;
  };

  // --- The zone -------------------------------------------------------------------------------------------------
  // Faces of the input that the local body stands for.
  void AddLocalFaces(const Faces& faces) { _LocalFaces.AppendIfAbsent(faces); }
  void ClearLocalFaces() { _LocalFaces.RemoveAll(), _LocalResult = nullptr; }  // with the local body made of them
  const Faces& GetLocalFaces() const { return _LocalFaces; }
  // What the removal of features changed around the zone, and what it took away.
  void AddAfterRemoveImpactedFaces(const Faces& faces) { _ImpactedFaces.AppendIfAbsent(faces); }
  void AddAfterRemoveDeletedFaces(const Faces& faces) { _DeletedFaces.AppendIfAbsent(faces); }

  // The selected faces with what lies around them. Null, and nothing changes, when that is the whole body or not in one
  // piece. `zoneOfInput` names the zone where `from` is a later body than the input.
  ZavPersistentBody* CreateLocalResult(ZavPersistentBody* from, const Faces& selected,
                                       const Faces* zoneOfInput = nullptr);
  // The faces, fillets and the like that rest on them, and the neighbours of all these.
  static void CollectNeighbourFaces(const ZavBody* body, const Faces& faces, Faces& zone);
  // The local body; made of the local faces when there is none. At level 18 null for a body that no zone was taken
  // from.
  ZavPersistentBody* GetLocalBuildPBody(const ZavPersistentBody* of = nullptr);
  // The faces outside the zone that a box meets. The same body for as long as they are the same.
  ZavBody* GetLocalComplementaryBody(const ZavMathBox& box);

  // --- The whole again ------------------------------------------------------------------------------------------
  // The journal leads from the input to the result: from cell manifold to cell manifold where both have them, else from
  // cell to cell.
  ZavPersistentBody* CreateGlobalResult(ZavPersistentBody* edited, std::unique_ptr<ZavHoxJournalList>& journal);
  bool IsLocalBuildDone() const { return _GlobalResult != nullptr; }
  void ResetLocalBuildDone() { _GlobalResult = nullptr; }
  void GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const;

 private:
  Faces FindZone(const ZavBody* body, const Faces& selected) const;
  ZavPersistentBody* GetOrCreateLocalPBody();
  ZavPersistentBody* Extract(ZavPersistentBody* from, const Faces& faces);
  ZavPersistentBody* Join(ZavPersistentBody* edited);
  ZavPersistentBody* CallTrimShell(ZavPersistentBody* edited);
  ZavPersistentBody* CreateExtendedGlobalBody(ZavPersistentBody* edited);
  ZavPersistentBody* ExtractGlobalBody(ZavPersistentBody* edited, bool volumic);
  ZavPersistentBody* ExtendLocalResult(ZavPersistentBody* edited);
  Faces GetFacesToExtendBy(const ZavBody* edited) const;
  void GetDependentFaces(const ZavBody* edited, Faces& faces) const;

  ZavPersistentBody* _Input;
  ZavfynPersistentContext* _Context;
  ZavPersistentBody *_LocalResult = nullptr, *_ComplementaryResult = nullptr, *_GlobalResult = nullptr;
  const ZavPersistentBody* _ZoneOf = nullptr;  // at level 18: the body that the zone was taken from
  Faces _LocalFaces, _ImpactedFaces, _DeletedFaces, _ExtensionFaces;
  ZavBody* _ComplementaryBody = nullptr;
  Faces _ComplementaryFaces;
};
