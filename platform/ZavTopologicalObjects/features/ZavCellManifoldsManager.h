#pragma once
#include <functional>
#include <unordered_set>
#include <vector>

#include "HRESULT.h"
#include "ZavDeclarativeManifoldAgent.h"
#include "ZavLiveBody.h"

class ZavHoxJournalList;
class ZavMathTransformation;
class ZavPersistentBody;

// Builds the declarative representation of a body from those of the bodies that it came from: manifolds follow their
// cells, those that the edit did not touch are shared, agents add what is new. A body without such origins is
// recognised from scratch.
//
//   ZavCellManifoldsManager manager(body, {block});
//   manager.AddAgent(std::make_unique<ZavDraftAdvancedRecognizer>());  // see ZavRecognizers.h
//   manager.CreateImageManifolds(&journal);
class ZavCellManifoldsManager {
 public:
  struct Kernel;  // what recognisers see of the body; see ZavCellManifoldsManagerKernel.h
  // What a cell of an input became in the output.
  using Follow = std::function<void(ZavCell* cell, ZavListPtrZavCell& images)>;

  // The journal tells what became of the inputs' cells; without one they are matched by identity alone.
  ZavCellManifoldsManager(ZavBody* output, const ZavListPtrZavBody& inputs, const ZavHoxJournalList* journal = nullptr);
  ZavCellManifoldsManager(ZavBody* output, const ZavListPtrZavBody& inputs, Follow follow);
  virtual ~ZavCellManifoldsManager();

  // --- Before the run -------------------------------------------------------------------------------------------
  HRESULT AddAgent(std::unique_ptr<ZavDeclarativeManifoldAgent> agent);  // E_FAIL for null
  // Features that get objects of their own although the edit left them alone.
  void SetDeclarativeManifoldsNotToBeShared(const ZavListPtrZavDeclarativeManifold& features) {
    _NotToBeShared = features;
  }
  // These lose what they were declared to be; the shape of their faces is what remains.
  void SetTypeChangeAllowedDeclarativeManifolds(const ZavListPtrZavDeclarativeManifold& features) {
    _TypeChangeAllowed = features;
  }
  // The whole body was moved: directions and lengths of features follow. Stays the caller's.
  void SetGlobalTransformation(const ZavMathTransformation* transformation) { _Transformation = transformation; }

  // The journal receives what became of the inputs' cell manifolds; shared ones are not named. May be null.
  virtual HRESULT CreateImageManifolds(ZavHoxJournalList* manifoldJournal = nullptr);
  // Patterns and other groups alone, with all names, onto the representation that the output has already. Kinds of
  // groups that it has too are left out.
  virtual HRESULT CreateImageManifoldGroups(ZavHoxJournalList* groupJournal = nullptr);

  // --- For agents and callers -----------------------------------------------------------------------------------
  ZavBody* GetOutputBody() const { return _Output; }
  ZavLiveBody* GetOutputLiveBody() const { return _Live; }
  virtual ZavPersistentBody* GetOutputPersistentBody() const { return nullptr; }  // null when plain bodies are followed
  int GetNbOfInputBodies() const { return _Inputs.Size(); }
  ZavBody* GetInputBody(int i) const { return _Inputs[i]; }  // from 1
  // Cell manifolds that the edit made or changed.
  const ZavListPtrZavCellManifold& GetNewCellManifolds() const { return _New; }
  // Those of them that nobody has given a meaning yet: new faces, and faces that no longer fit what they were.
  // Recognisers need to look at nothing else; what the inputs left without meaning stays so.
  const ZavListPtrZavCellManifold& GetCellManifoldsToRecognize() const { return _Unknown; }
  // What a cell manifold of an input became; itself when it is shared.
  void GetImages(ZavCellManifold* manifold, ZavListPtrZavCellManifold& images) const;
  // Features whose faces no longer fit what they are declared to be, in the output. They lost their meaning there.
  void GetNotUpToDateDeclarativeManifolds(ZavListPtrZavDeclarativeManifold& before) const { before = _NotUpToDate; }
  Kernel& GetKernel();

 private:
  using Images = std::unordered_map<const ZavCellManifold*, ZavListPtrZavCellManifold>;
  using Changed =
      std::unordered_map<const ZavCellManifold*, ZavListPtrZavCell>;  // with the cells that stand for it now
  static void SpreadToFeatures(const ZavLiveBody& input, Changed& changed);
  void CarryCellManifolds(const ZavLiveBody& input);
  ZavCellManifold* AddNew(const ZavListPtrZavCell& cells);
  void AddMissingCellManifolds();
  void CarryDeclarativeManifolds(const ZavLiveBody& input);
  using Layers = ZavListPtr<const ZavCellManifoldGroupLayer>;
  void CarryGroups(const ZavLiveBody& input, const Layers& present, ZavHoxJournalList* journal);
  void CarryLabels(const ZavLiveBody& input);
  ZavDeclarativeManifold* FindSame(const ZavDeclarativeManifold& feature) const;
  void KeepThoseFoundAgain();
  void KeepThoseWithoutSide();
  bool RunAgents();
  void ReportCellManifolds(const ZavListPtr<const ZavLiveBody>& inputs, ZavHoxJournalList& journal) const;
  // Whether a round or bevel has kept its size, whatever it rests on now.
  static bool IsSameRibbon(const ZavDeclarativeManifold& before, const ZavListPtrZavFace& now);
  bool StillFits(const ZavDeclarativeManifold& manifold, const std::vector<ZavListPtrZavCellManifold>& images);

  ZavBody* _Output;
  ZavListPtrZavBody _Inputs;
  Follow _Follow;
  ZavLiveBody* _Live = nullptr;
  std::vector<std::unique_ptr<ZavDeclarativeManifoldAgent>> _Agents;
  Images _Images;                                                        // only where they differ
  std::unordered_map<const ZavManifold*, ZavManifold*> _ImageOfFeature;  // and of groups
  ZavListPtrZavCellManifold _New, _Unknown;
  std::unordered_set<const ZavCellManifold*> _Own;  // the new ones, for quick answers
  ZavListPtrZavDeclarativeManifold _NotUpToDate, _NotToBeShared, _TypeChangeAllowed;
  std::vector<std::pair<ZavDeclarativeManifold*, std::vector<ZavListPtrZavCellManifold>>> _WithoutSide;  // and images
  const ZavMathTransformation* _Transformation = nullptr;
  std::unique_ptr<Kernel> _Kernel;
};
