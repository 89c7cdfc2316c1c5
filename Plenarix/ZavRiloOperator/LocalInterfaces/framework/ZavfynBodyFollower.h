#pragma once
#include <memory>
#include <optional>
#include <unordered_set>
#include <vector>

#include "CommonWalls.h"
#include "ZavPersistentCell.h"
#include "ZavRiloShapeOperator.h"
#include "ZavfynModifyFaceContext.h"

// Follows one input body through an edit that works on one domain at a time: cuts it into parts, keeps who edits each
// part and what came out, and puts the results together again.
class ZavfynBodyFollower : public ZavfynModifyFaceAlgoElt {
 public:
  using Bodies = ZavListPtrZavPersistentBody;
  struct Part {
    ZavPersistentBody* origin;    // the followed body
    ZavPersistentBody* input;     // one domain of it, or several that a pattern holds together
    ZavListPtrZavDomain domains;  // those that it lies in
    int touchGroup = 0;           // parts that share cells in the followed body have the same number, the others 0
    bool isRegistered = false;
    std::unique_ptr<ZavRiloShapeOperator> op = nullptr;  // null: nothing to edit
    ZavPersistentBody* output = nullptr;                 // of the last pass; null when the edit gave none
    bool IsChanged() const { return output != input; }
  };

  ZavfynBodyFollower(ZavPersistentBody* input, ZavfynModifyFaceContext* context);
  ZavPersistentBody* GetInputPersistentBody() const { return _Input; }
  ZavPersistentBody* GetUnifyResult() const { return _UnifyResult; }
  std::vector<Part>& GetParts() { return _Parts; }
  const std::vector<Part>& GetParts() const { return _Parts; }
  // Faces between two volumes of the followed body.
  const ZavListPtrZavFace& GetInternalFaces() const { return _InternalFaces; }
  // What an edit of these faces changes on a part, walls included; `all` is what the whole edit names.
  CommonWalls::Change FindChangeOn(const ZavPersistentBody* part, const ZavListPtrZavFace& faces,
                                   const ZavListPtrZavFace& all, bool areSidesWhole) const;

  // Later calls only do something when they ask for the other. Without `split`, and for a single domain, the body
  // itself is the only part. Volumes that share walls are parts of their own unless lumps stay whole.
  void CutPersistBodyToOneDomainBodyList_V2(bool split, bool lumpsStayWhole = false);

  // Puts the outputs together as one body, which shares all cells with them but where parts meet: volumes that touched
  // before still share their walls, and one that was edited pushes the others back. Those that a direct edit ran into
  // each other from afar become one. Outputs that are to be removed are left out. 0 on success.
  int Unify(const Bodies& toRemove = {});
  void ResetUnifyResult() { _UnifyResult = nullptr; }
  // No edit was asked of parts that were left out, so no other journal tells that their cells are gone.
  void ReportLeftOut(ZavHoxJournalList& journal) const;
  // Features of the followed body give their images in the result names (1), or lose theirs (0). The journal
  // leads there. True when something is wrong.
  bool ApplyDRepLabelRequests(const ZavHoxJournalList* journal, const ZavListPtrZavDRepLabelRequest& requests,
                              int mode);

  void GetPersistentBodiesNecessaryForNextRun(Bodies& bodies) const;
  void DumpObj(ZavHoxOutput& output, short level = 0, short mode = 0) const override;

 private:
  struct Piece;
  struct Outcome;
  std::vector<Piece> FindPieces(bool lumpsStayWhole);
  void CreatePart(const std::vector<const Piece*>& pieces);
  void FindTouchingParts();

  void TellOfResult() const;
  ZavPersistentBody* Merge(const Bodies& toRemove);
  void AppendOutcomes(const std::vector<const Part*>& touching, std::vector<Outcome>& outcomes) const;
  static std::unordered_set<const ZavCell*> FindSharedCells(const std::vector<const Part*>& parts);
  bool HaveStayedApart(const std::vector<const Part*>& touching) const;
  ZavPersistentBody* PutBackInLumps(const std::vector<const Part*>& touching) const;
  void JoinColliding(std::vector<Outcome>& outcomes) const;
  ZavPersistentBody* CopyInput() const;
  ZavPersistentBody* PutTogether(const std::vector<Outcome>& outcomes);
  bool Overlap(const ZavPersistentBody* a, const ZavPersistentBody* b) const;
  ZavPersistentBody* Glue(const std::vector<const Part*>& volumes) const;
  ZavPersistentBody* Join(ZavPersistentBody* a, ZavPersistentBody* b) const;
  ZavPersistentBody* RunOnOutputs(ZavTopOperator& op, const Bodies& bodies) const;

  ZavPersistentBody* _Input;
  ZavPersistentBody* _UnifyResult = nullptr;
  Bodies _LeftOut;
  std::vector<Part> _Parts;
  ZavListPtrZavFace _InternalFaces;
  // All that the last edit left alone, as one body, and the bodies that it was made of: previews use it again.
  ZavPersistentBody* _Unchanged = nullptr;
  Bodies _UnchangedParts;
  std::optional<bool> _Cut;  // whether it was split; none before
};
