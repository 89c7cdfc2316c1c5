#pragma once
#include <map>
#include <optional>
#include <unordered_map>

#include "QelFeatureTreeInference.h"
#include "QelMesh.h"
#include "ZavExtTopOperator.h"
#include "ZavFeatureTree.h"
#include "ZavRefeatureOrder.h"
#include "ZavRefeatureRecognition.h"
#include "ZavRefeatureVolume.h"

class ZavRebuiltFeatureTree;

// From a solid to its feature tree: a mesh of the solid, candidates for its features, the best sequence of them. Keeps
// everything that the tree refers to. Its source has the run itself; the others, named after their topics, have simpler
// forms of the solid (`ZavHoxRefeatureForms`), ways to come nearer to it (`…Ways`) and the end (`…Finish`).
class ZavHoxRefeatureImpl : public ZavExtTopOperator {
 public:
  ZavHoxRefeatureImpl(ZavGeoFactory* factory, const ZavTopData& data, ZavBody* body);
  int RunOperator() override;
  void DumpOutput(ZavHoxOutput& output) override;

  // Which one to keep where an extrusion and a revolution explain the same faces. Default: the extrusion.
  void PreferRevolveThanExtrude(bool prefer) { _PreferExtrude = !prefer; }

  // Of the last run; empty or null before one.
  ZavFeatureTree* GetFeatureTree() const { return _Outcome.tree.get(); }
  const QelCADFeatureTree* GetQelFeatureTree() const { return _Outcome.model.get(); }
  const QelFeatureSequence& GetBestSequence() const { return _Outcome.sequence; }
  const std::vector<QelFeatureDomains>& GetFeaturesDomains() const { return _Outcome.domains; }
  const QelMeshPartition& GetPartition() const;
  const QelMesh* GetQelMesh() const { return _Mesh.get(); }

 private:
  // Works on the solid as it was before threads were cut into it; they follow when its tree is done.
  void TakeOffThreads();
  void AddThreads();
  // Works on planes, cylinders and so on in place of free forms that are such; what callers see names their own faces.
  void TakeSimpleForms();
  void DropSimpleForms();
  ZavListPtrZavFace GivenFacesOf(const ZavListPtrZavFace& faces) const;
  void NameGivenFaces();
  class WorkLimit;
  void Begin();
  std::unique_ptr<QelMesh> CreateMesh();
  bool IsLarge() const;
  bool IsVeryLarge() const;
  void RecognizeFeatures();  // all that make up the solid, and the tree of the best ones
  struct Attempt {
    QelFeatureSequence sequence;
    std::shared_ptr<QelCADFeatureTree> model;
    std::shared_ptr<ZavFeatureTree> tree;
    std::shared_ptr<const ZavRebuiltFeatureTree> rebuilt;  // what the tree makes, once somebody has asked
    std::shared_ptr<const ZavRebuiltFeatureTree> begun;    // what its first features make, where that is known
    std::optional<double> difference;                      // between that and the solid
    std::optional<double> roughError;                      // the same by points, as a part of the solid
  };
  struct Outcome : Attempt {
    std::unique_ptr<QelFeatureTreeInference> inference;
    std::vector<QelFeatureDomains> domains;  // of all candidates
  };
  // Other ways, until one is exact: the shortest tree, layers, how the solid looks along one direction, rougher
  // features.
  void TakeBestWay(bool isExact, WorkLimit& limit);
  // As layers, or, where they are no better for a solid with very many faces, as it looks along one direction.
  bool TakeLayers(std::optional<Attempt>& stack, bool hasRelief, WorkLimit& limit);
  bool TakeRelief(WorkLimit& limit);
  void AddPieces(WorkLimit& limit);                 // to what is nearly exact; leaves work to finish the tree
  Outcome CreateFeatureTree(bool searches = true);  // otherwise an empty one
  void SetSequence(Outcome& outcome, QelFeatureSequence sequence);
  void SetSequence(Outcome& outcome, const std::vector<unsigned>& places, const Attempt& before);  // may go on from it
  // Where the features make something else than the solid, tries again with ribs that may be none, and rougher
  // features.
  void BringNearer(const ZavListPtrZavFace& unexplained);
  bool FindSmallSteps();  // as candidates; false for none
  // The candidates that the search has left out and that bring the tree nearer, also from another start. Only among so
  // many first ones.
  void AddOverlooked(std::size_t among);
  bool AddHelpful(ZavRefeatureVolume::Sequence places);  // the best ones among these; false for none
  // The one of these that makes the tree exact, after the known ones; false for none.
  bool AddThinOne(const ZavRefeatureVolume::Sequence& known, const ZavRefeatureVolume::Sequence& places);
  // Whether other candidates, by their places, bring the tree nearer to the solid. Else it stays as it was.
  bool IsNearerWith(const std::vector<unsigned>& places);
  // What a tree that is nearly right lacks or has too much: as small features at the end. False when that does not
  // help.
  bool AddDifferences();
  bool AddDifferences(const ZavBody& made, bool atFreeForms);  // to what the tree made
  // The solid as a stack of layers, on which holes, rounds and bevels follow as steps. False unless that is exact: then
  // the tree stays as it was. Before other ways are tried, small pieces may tell what differs.
  bool TakeStack(std::optional<Attempt>& nearly, bool addsPieces, double mostError);
  // The solid as it looks along one direction. False unless that is exact: then the tree stays as it was, unless this
  // one is nearer.
  bool TakeRelief();
  // The solid before its edges were rounded, which are fillets at the end. False unless that is exact: then the tree
  // stays as it was.
  bool TakeWithoutRounds();
  bool MayBePieces() const;
  // The shortest exact tree of all candidates, where a few features make one and it has less than the one so far; false
  // for none.
  bool HasSplits() const;
  bool TakeShortest();
  bool AddThinTurn(const ZavRefeatureVolume::Sequence& known);  // that makes such a tree exact
  QelFeatureSequence SequenceOf(const Outcome& outcome, const std::vector<unsigned>& places) const;  // of candidates
  // Of those that are among the candidates: splits that were tried on a finished tree are not.
  static ZavRefeatureVolume::Sequence PlacesOf(const QelCandidateList& features, const QelCandidateList& candidates);
  ZavListPtrZavFace FindUncoveredFaces() const;
  // Puts the body first, builds the tree again and warns when that does not give the solid.
  void FinishTree();
  QelFeatureSequence InOrder(const ZavRefeatureOrder& order) const;
  // Callers shall be able to build the tree: what nobody had work left for comes last, and what cannot be built goes.
  void MakeBuildable();
  // By their places in the tree, in this order; the first ones may be built already.
  void KeepOnly(const std::vector<int>& features, std::shared_ptr<const ZavRebuiltFeatureTree> begun);
  static std::shared_ptr<const ZavRebuiltFeatureTree> RebuiltFrom(Attempt& outcome);
  double DifferenceOf(Attempt& outcome) const;
  double RoughErrorOf(Attempt& outcome) const;
  bool IsExact(Attempt& outcome) const;
  bool IsNearer(Attempt& one, Attempt& other) const;
  ZavListPtrZavBody ShowDifferences(const ZavRebuiltFeatureTree& rebuilt) const;
  void CheckCoverage();
  void NameFacesMade();
  void WarnOf(const char* key, const ZavListPtrZavFace& faces);
  void WarnOf(const char* key, const ZavListPtrZavBody& bodies);

  ZavBody* const _Given;
  ZavBody* _Plain;                                        // during a run: that one, or the same without its threads
  std::vector<ZavTopWithoutThreads::Thread> _Threads;     // which it has besides
  ZavBody* _Body;                                         // the plain one, or the same in simple forms
  std::unordered_map<const ZavFace*, ZavFace*> _GivenOf;  // of faces in simple forms
  bool _PreferExtrude = true, _IsWithoutRounds = false;
  double _SmallestExtrudeLength = -1;  // unset
  bool _MakesSolid = false;            // built again, the tree gave the solid
  bool _IsInOrder = false;             // its features may not change places
  bool _TakesFreeForms = true;         // until steps at these do not help
  struct Temporary {                   // goes with the run
    Temporary(ZavGeoFactory* its = nullptr, ZavBody* one = nullptr) : factory(its), body(one) {}
    Temporary(Temporary&& other) noexcept { *this = std::move(other); }
    Temporary& operator=(Temporary&& other) noexcept {
      return std::swap(factory, other.factory), std::swap(body, other.body), *this;
    }
    ~Temporary();
    ZavGeoFactory* factory = nullptr;
    ZavBody* body = nullptr;
  };
  Temporary _Sharp;  // that the tree was found for, where it ends with fillets
  std::unique_ptr<QelMesh> _Mesh;
  ZavRefeatureRecognition::Triangles _TrianglesOf;
  std::unique_ptr<ZavRefeatureRecognition> _Recognition;
  std::shared_ptr<QelFeatureDomainsComputation::Known> _KnownFaces;
  std::shared_ptr<ZavRefeatureVolume::Known> _KnownVolume;
  Outcome _Outcome;
};
