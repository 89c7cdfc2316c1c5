/*
 * Splits the volumes of a body, cut by cut, into pieces that can be swept, and joins pieces again
 * where that helps. Each step adds a new global body to _Steps, and the nodes record which volume
 * became which pieces, so the leaves are the volumes of the latest body. Candidates go through
 * CheckSweepability, NeedsCut and Saw, and a successful cut enters the tree through AddStep, a
 * join through AddJoined. TakeBack and RollBack undo both kinds of step from the newest backwards.
 * Directions must be agreed on by ComputeInconsistentInterfaces before GradeSweepableBodies has
 * anything to grade.
 */
#include "ZavfynBodyPartitionAdvancedTree.h"

#include <limits>
#include <utility>

#include "CuttingEffort.h"
#include "VolumesInRun.h"
#include "ZavError.h"
#include "ZavJexVolumeMergerOpe.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynAPAutoMergerOpe.h"
#include "ZavfynAPSweepDirectionQualityData.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynSweepableElementsSawyerOpe.h"

using Tree = ZavfynBodyPartitionAdvancedTree;
using Node = Tree::Node;

// An empty toCut means that every volume may be cut, otherwise those not listed are frozen. The
// input body is the first entry of _Steps and stands there as the reference for GetGivenEdges.
Tree::ZavfynBodyPartitionAdvancedTree(ZavfynAnalysisImpl& run, ZavPersistentBody& body, const ZavListPtrZavCell& toCut)
    : _Run(run), _Root(&body, nullptr), _Steps{&body} {
  // The root stands for the whole body and has no volume of its own, so it is frozen and only its
  // pieces are cut.
  _Root.isFrozen = true;
  ZavListPtrZavPersistentBody volumes;
  ZavfynBodyUtil::GetMonoVolumePBodyList(&body, volumes);
  for (ZavPersistentBody* volume : volumes) {
    ZavCell* inInput = FindVolume(*body.GetBody(), *volume->GetBody());
    if (!inInput) ZAV_THROW(InvalidInternalData);
    _Root.pieces.push_back(std::make_shared<Node>(volume, inInput));
    _Root.pieces.back()->isFrozen = !toCut.IsEmpty() && !toCut.Contains(inInput);
  }
}

// --- Leaves -----------------------------------------------------------------------------------------------------

static void CollectLeaves(Node& node, std::vector<Node*>& leaves) {
  // Joined parts share one piece node, so the tree is really a graph and the same leaf can be
  // reached more than once. Without the search it would be counted, cut or joined twice.
  if (node.pieces.empty() && std::find(leaves.begin(), leaves.end(), &node) == leaves.end()) leaves.push_back(&node);
  for (const std::shared_ptr<Node>& piece : node.pieces) CollectLeaves(*piece, leaves);
}

std::vector<Node*> Tree::GetLeaves() const {
  std::vector<Node*> leaves;  // a volume that was joined lies below several others
  CollectLeaves(const_cast<Node&>(_Root), leaves);
  return leaves;
}

ZavListPtrZavPersistentBody Tree::GetLeafBodies(bool onlySwept) const {
  ZavListPtrZavPersistentBody bodies;
  for (const Node* leaf : GetLeaves())
    if (!onlySwept || leaf->IsSwept()) bodies.Append(leaf->body);
  return bodies;
}

// Weighted by volume, not by number: a swept piece of 30 beside an unswept one of 10 gives 0.75.
// Frozen leaves count only with ofAll, and the share is 0 if nothing counts.
double Tree::GetSweptShare(bool ofAll) const {
  double all = 0, swept = 0;
  for (const Node* leaf : GetLeaves()) {
    if (!leaf->volume || (leaf->isFrozen && !ofAll)) continue;  // of a skin, or not to be cut
    const double volume = static_cast<const ZavVolume*>(leaf->volume)->GetVolume();
    all += volume;
    if (leaf->IsSwept()) swept += volume;
  }
  return all > 0 ? swept / all : 0;
}

// --- Cutting ----------------------------------------------------------------------------------------------------

bool Tree::Compute(Configuration configuration, int depth, bool backtracks) {
  _Configuration = configuration;
  _Backtracks = backtracks;
  const int before = GetStep();
  Compute(_Root, depth);
  return GetStep() > before;
}

// Returns false only if this very node needs a cut and Saw finds none. A failure further down
// makes the node above try another cut if backtracking is on, and is otherwise absorbed.
bool Tree::Compute(Node& node, int depth) {
  if (depth == 0) return true;
  for (;;) {
    // Taken anew in each turn, since RollBack has to return to the state just before this node was
    // cut.
    const int before = GetStep();
    bool isCut = false;
    if (!node.isFrozen && !node.isComputed) {
      if (_Run.IsStopped()) ZAV_THROW(Interrupt);
      CheckSweepability(node);
      node.isComputed = true;
      isCut = NeedsCut(node);
      if (isCut && !Saw(node)) return false;
    }
    ReportProgress();
    // Only a real split of a volume that is not frozen uses up depth. The frozen root and a volume
    // that merely got new borders, and so has one piece, pass it on unchanged.
    const int below = depth == AnyDepth || node.isFrozen || node.pieces.size() < 2 ? depth : depth - 1;
    bool areCut = true;
    // The loop runs over a copy, so it stays valid whatever the recursion does to the tree. The &=
    // does not short-circuit, so the other pieces are still cut after one has failed.
    for (const std::shared_ptr<Node>& piece : std::vector(node.pieces)) areCut &= Compute(*piece, below);
    if (areCut || !_Backtracks || !isCut || !node.cut.element) return true;
    // The cut is forbidden before it is undone, so the next turn has to find a different one. Once
    // Saw has no other left, the node returns false and the choice moves up to its parent.
    node.forbidden.push_back(node.cut);
    node.cut = {};
    RollBack(before);
    node.isComputed = false;
  }
}

// Makes at most one cut and returns the volume that was cut, or null. The list of leaves is out of
// date after a cut, so the caller has to ask again for the next one.
Node* Tree::CutOneAsPlanned() {
  _Configuration = Configuration::Planned;
  for (Node* leaf : GetLeaves()) {
    // A volume that failed is tried again only with far more effort than before. If it failed with
    // 50, it is skipped until at least 200 is left, as 0.25 * 200 = 50.
    if (leaf->isFrozen || leaf->plannedWith > 0.25 * CuttingEffort::GetLeft()) continue;
    if (_Run.IsStopped()) ZAV_THROW(Interrupt);
    if (!leaf->sweepable || !leaf->elements) CheckSweepability(*leaf);
    if (!NeedsCut(*leaf) || !Saw(*leaf)) continue;
    leaf->plannedWith = std::numeric_limits<double>::infinity();  // should the cut be taken back
    return leaf;
  }
  return nullptr;
}

Node* Tree::BeginWith(const ZavSweepPlanScope& beginning) {
  _PlanScope = beginning;
  Node* begun = CutOneAsPlanned();
  // The scope is a member that Saw reads, so it is cleared here to leave later planned cuts
  // unrestricted.
  _PlanScope = {};
  return begun;
}

// Tries the largest unswept volume until it is cut or has had its four attempts, then goes on with
// the next largest. Each turn raises one nbBegun, so the loop ends.
Node* Tree::BeginLargest() {
  constexpr int Most = 4;
  for (;;) {
    Node* largest = nullptr;
    double size = 0;
    for (Node* leaf : GetLeaves()) {
      if (leaf->isFrozen || leaf->IsSwept() || leaf->nbBegun == Most) continue;
      if (const double own = static_cast<const ZavVolume*>(leaf->volume)->GetVolume(); own > size)
        size = own, largest = leaf;
    }
    if (!largest || CuttingEffort::IsSpent()) return nullptr;
    if (_Run.IsStopped()) ZAV_THROW(Interrupt);
    if (!largest->sweepable || !largest->elements) CheckSweepability(*largest);
    const int number = largest->nbBegun++;
    _Configuration = Configuration::Planned;
    // Attempts 0 to 3 become HelpfulSurface 0, HalvingSurface 0, HelpfulSurface 1 and
    // HalvingSurface 1, so the two kinds take turns and each goes one further down its ranking.
    _PlanScope = {number % 2 == 0 ? ZavSweepPlanScope::HelpfulSurface : ZavSweepPlanScope::HalvingSurface, number / 2};
    const bool isCut = Saw(*largest);
    _PlanScope = {};
    if (isCut) return largest;
  }
}

Node* Tree::CutOneByRules() {
  const int before = GetStep();
  for (Node* leaf : GetLeaves()) {
    // The exchange comes last, so frozen and swept volumes do not use up their single turn with
    // the rules.
    if (leaf->isFrozen || leaf->IsSwept() || std::exchange(leaf->hadRules, true)) continue;
    _Configuration = leaf->IsSweepable() ? Configuration::InconsistentSweepDirection : Configuration::Normal;
    // Compute passes over a node that is marked as computed, so the mark has to go first.
    leaf->isComputed = false;
    Compute(*leaf, AnyDepth);
    if (GetStep() > before) return leaf;
  }
  return nullptr;
}

static ZavListPtrZavFace GetFacesOf(const Node& node) {
  ZavListPtrZavFace faces;
  node.body->GetBody()->GetAllFaces(faces);
  return faces;
}

// Joins an unswept volume with neighbours and keeps the result only if it can be swept as it is or
// be cut in another way. Otherwise the join is taken back and the next combination is tried.
Node* Tree::CutOneWithNeighbour() {
  constexpr size_t Most = 3;
  _Configuration = Configuration::Planned;
  const ZavFaceHashTable given = FindGivenWalls();
  for (Node* leaf : GetLeaves()) {
    if (leaf->isFrozen || leaf->IsSwept()) continue;
    std::vector<std::pair<double, const Node*>> neighbours;  // with what they share
    for (const Node* other : GetLeaves()) {
      const ZavListPtrZavFace walls = GetFacesOf(*leaf).Intersection(GetFacesOf(*other));
      // Frozen neighbours drop out here too, because FindGivenWalls lists all faces of frozen
      // volumes. Lists count from 1, so walls[1] is the first shared face.
      if (other == leaf || walls.IsEmpty() || given.Contains(walls[1])) continue;
      double area = 0;
      for (const ZavFace* wall : walls) area += wall->GetArea();
      neighbours.emplace_back(area, other);
    }
    std::ranges::stable_sort(neighbours, std::greater(), &std::pair<double, const Node*>::first);
    const size_t most = std::min(Most, neighbours.size());
    // With three neighbours, largest shared area first, numbers 0, 1 and 2 join one each, 3 joins
    // the first two and 4 all three. With a single neighbour there is one try. The counter stays
    // in the node, so a later call goes on where this one ended.
    while (leaf->nbJoined + 1 < 2 * most && !CuttingEffort::IsSpent()) {  // one by one, then two and more at once
      if (_Run.IsStopped()) ZAV_THROW(Interrupt);
      const int before = GetStep();
      const size_t number = leaf->nbJoined++, first = number < most ? number : 0;
      const size_t end = number < most ? number + 1 : number - most + 2;
      std::vector<const Node*> parts{leaf};
      for (size_t i = first; i < end; ++i) parts.push_back(neighbours[i].second);
      if (!JoinSome(parts)) continue;
      // All joined parts point to the same new node, so the first piece of leaf is the joined
      // volume.
      Node* both = leaf->pieces.front().get();
      CheckSweepability(*both);
      if (both->IsSweepable() || Saw(*both)) return both;
      // The verdicts of the other leaves are kept, as the body is again the one they were made
      // for.
      TakeBack(before);
    }
  }
  return nullptr;
}

bool Tree::LetAllAgree() {
  const std::vector<Node*> leaves = GetLeaves();
  const auto isLeft = [](const Node* leaf) { return !leaf->IsSwept(); };
  const auto first = std::ranges::find_if(leaves, isLeft);
  // Does nothing if every leaf is swept already, or if even one of them is frozen.
  if (first == leaves.end() || std::ranges::any_of(leaves, &Node::isFrozen)) return false;
  _Configuration = Configuration::Planned;
  _PlanScope = {ZavSweepPlanScope::Partition};
  if (!(*first)->elements) CheckSweepability(**first);
  const bool isCut = Saw(**first);
  _PlanScope = {};
  return isCut;
}

// There are about four elements for each cut. Only a finished run is at 100 percent.
void Tree::ReportProgress() {
  // Volumes of 40 and 3 elements give 10 + 0 expected cuts, so five steps are 50 percent. Volumes
  // count only once their elements are known, so the figure can also fall.
  int expected = 0;
  for (const std::shared_ptr<Node>& volume : _Root.pieces)
    if (volume->elements) expected += volume->elements->GetNbSweepableElements() / 4;
  if (expected > 0) _Run.GetPersistentContext()->SetProgress(std::min(99.0, 100.0 * GetStep() / expected));
}

// Even a sweepable volume is cut if no direction was left to it when all had to agree, or if it is
// the only volume and a closed ring. The first needs the agreed bodies from
// ComputeInconsistentInterfaces, the second does not apply to planned cuts.
bool Tree::NeedsCut(Node& node) {
  if (!node.IsSweepable()) return true;
  const bool letsAgree =
      _Configuration == Configuration::InconsistentSweepDirection || _Configuration == Configuration::Planned;
  if (letsAgree && node.agreed && !node.agreed->HasSweepDirection()) return true;
  return _Configuration != Configuration::Planned && GetLeaves().size() == 1 && IsTurnedPart(node);
}

// A ring can be swept around its axis only in two halves, but these mesh better than the whole along its length.
bool Tree::IsTurnedPart(Node& node) {
  // Expects node.elements to be set. It has to be one closed group whose ribbon covers every face;
  // a single face beside it, such as that of a side hole, rules the volume out.
  const auto& groups = node.elements->GetRevolutionGroups();
  ZavListPtrZavFace faces;
  node.body->GetBody()->GetAllFaces(faces);
  return groups.size() == 1 && groups.front()->IsClosed() &&
         faces.Difference(groups.front()->GetRibbonFaces()).IsEmpty();
}

// First along the faces as they are, then along the fillets between them.
bool Tree::Saw(Node& node) {
  if (CuttingEffort::IsSpent()) return _IsTooComplex = true, false;
  const double share = GetLeaves().size() > 1 ? 0.5 : 1;  // a hopeless one leaves something for the others
  const double enough = share * CuttingEffort::GetLeft();
  // Lives until the end of Saw, so the pass along the fillets falls under the same limit as the
  // first one.
  const CuttingEffort ofVolume(enough);
  ZavListPtrZavfynAPSweepableBody neighbours;
  for (const Node* leaf : GetLeaves())
    if (leaf != &node && leaf->agreed) neighbours.Append(leaf->agreed.get());
  const auto sawAlong = [&](ZavfynSweepableElementContext* elements) {
    if (!elements) return false;
    const auto sawyer = ZavCreatefynSweepableElementsSawyerOpe(_Run.GetFactory(), _Run.GetOwnTopData(), *node.body,
                                                               *GetLatestGlobalBody(), *_Run.GetPersistentCellInfra());
    sawyer->SetInputContext(elements);
    sawyer->SetDefaultConfiguration(_Configuration);
    sawyer->SetForbiddenSignatureList(node.forbidden);
    sawyer->SetNeighbours(neighbours);
    sawyer->SetPlanScope(_PlanScope);
    // Stays 1 if the sawyer throws, so an error counts as no cut found. Interruptions are passed
    // on, because they have to end the whole run.
    int status = 1;
    try {
      status = _Run.RunInside(*sawyer);
    } catch (const ZavError& error) {  // a volume that confuses it stays, and the others are cut
      if (error.IsInterruption()) throw;
    }
    node.attempts += sawyer->DumpForGraph();
    if (status != 0) return false;
    // Kept for Compute, which puts it on the forbidden list if the pieces turn out badly.
    node.cut = sawyer->GetResultCuttingSignature();
    AddStep(sawyer->GetCuttedGlobalPBody());
    return true;
  };
  if (sawAlong(node.elements.get())) return true;
  // Planned cuts do without the fillet pass. The effort spent in vain is noted, and
  // CutOneAsPlanned compares it with what is left.
  if (_Configuration == Configuration::Planned) return node.plannedWith = enough, false;
  if (CuttingEffort::IsSpent()) return _IsTooComplex = true, false;
  // Hunted once and kept in the node; RollBack leaves it alone, so another try after backtracking
  // does not search again.
  if (!node.filletElements)
    node.filletElements = HuntElements(_Run, *node.body, ZavfynAutoPartitioningDefeaturingMode::OnlyFillets);
  if (!node.attempts.empty()) node.attempts += "<TR><TD>From Defeatured Analysis</TD></TR>";
  return sawAlong(node.filletElements.get());
}

// Relies on untouched volumes being the same cells in both bodies, so the difference holds just
// what the step has made.
static ZavListPtrZavCell GetNewVolumes(const ZavPersistentBody* before, const ZavPersistentBody* after) {
  ZavListPtrZavCell old, volumes;
  before->GetBody()->GetAllCells(3, old);
  after->GetBody()->GetAllCells(3, volumes);
  return volumes.Difference(old);
}

std::shared_ptr<Node> Tree::MakeNode(ZavCell* volume) {
  // Extracts from the latest global body, so the step has to be in _Steps before a node is made
  // for it.
  ZavPersistentBody* alone =
      _Run.GetPersistentCellInfra()->CreateExtractPersistentBody(GetLatestGlobalBody(), ZavListPtrZavCell{volume});
  auto node = std::make_shared<Node>(alone, volume);
  node->step = GetStep();
  return node;
}

// Cuts also print borders on the volumes beside them, or split these too. Large pieces come first.
void Tree::AddStep(ZavPersistentBody* partition) {
  // Runs parallel to replaced: pieces[i] below are the parts of the volume of changed[i].
  std::vector<Node*> changed;
  ZavListPtrZavCell replaced;
  for (Node* leaf : GetLeaves())
    if (!partition->Contains(leaf->volume))
      changed.push_back(leaf), replaced.Append(leaf->volume);
    else if (leaf->IsSweepable())
      leaf->sweepable.reset(), leaf->isComputed = false;  // it may have other neighbours now
  const auto count = [](ZavCell* volume, int dimension) {
    ZavListPtrZavCell cells;
    volume->GetCells(dimension, cells);
    return cells.Size();
  };
  std::vector<ZavListPtrZavCell> pieces = FindPieces(replaced, GetNewVolumes(GetLatestGlobalBody(), partition));
  // Comes after the search for new volumes, which needs the previous body as the latest, and
  // before MakeNode, which needs this one.
  _Steps.push_back(partition);
  partition->GetBody()->SetName("GlobalCutBody #" + std::to_string(GetStep()));
  for (std::size_t i = 0; i < changed.size(); ++i) {
    if (pieces[i].IsEmpty()) ZAV_THROW(InvalidInternalData);
    pieces[i].QuickSort([&](ZavCell* a, ZavCell* b) {
      // Large means rich in vertices, then in faces, not in volume: 12 vertices against 8 gives 8
      // - 12 = -4, so the one with 12 comes first.
      const int byVertices = count(b, 0) - count(a, 0);
      return byVertices ? byVertices : count(b, 2) - count(a, 2);
    });
    changed[i]->isComputed = true;  // now its pieces are looked at
    for (ZavCell* volume : pieces[i]) {
      changed[i]->pieces.push_back(MakeNode(volume));
      // Frozen volumes can get new borders from a cut beside them, and the volume that replaces
      // them must stay frozen. Likewise hadRules is handed down, so CutOneByRules does not start
      // again on each piece.
      changed[i]->pieces.back()->isFrozen = changed[i]->isFrozen;
      changed[i]->pieces.back()->hadRules = changed[i]->hadRules;
    }
  }
}

static void DropPiecesAfter(Node& node, int step) {
  // The pieces of a node all come from one step, so the first one speaks for all.
  if (!node.pieces.empty() && node.pieces.front()->step > step) node.pieces.clear();
  for (const std::shared_ptr<Node>& piece : node.pieces) DropPiecesAfter(*piece, step);
}

// Drops the nodes before the bodies that they were extracted from, and leaves the verdicts on the
// leaves as they are. Use RollBack if these may no longer hold.
void Tree::TakeBack(int step) {
  DropPiecesAfter(_Root, step);
  while (GetStep() > step) {
    _Run.GetPersistentCellInfra()->RemoveBody(_Steps.back());
    _Steps.pop_back();
  }
}

void Tree::RollBack(int step) {
  TakeBack(step);
  // These were judged beside neighbours that may be gone. The elements depend on the volume alone
  // and are kept.
  for (Node* leaf : GetLeaves()) leaf->sweepable.reset(), leaf->agreed.reset(), leaf->graded.reset();
}

// Of volumes that are not to be cut, and between those that were given.
ZavFaceHashTable Tree::FindGivenWalls() const {
  ZavFaceHashTable walls, known;
  for (const std::shared_ptr<Node>& volume : _Root.pieces) {
    ZavListPtrZavFace faces;
    std::vector<Node*> leaves;
    CollectLeaves(*volume, leaves);
    for (const Node* leaf : leaves) faces.AppendIfAbsent(GetFacesOf(*leaf));
    // With faces 1 and 2 on the first volume and 2 and 3 on the second, only 2 is already known
    // and becomes a wall. A volume's own faces become known after its check, so cuts inside it do
    // not count as given.
    for (ZavFace* face : faces)
      if (volume->isFrozen || known.Contains(face)) walls.Insert(face);
    known.Insert(faces);
  }
  return walls;
}

// Joins as much as possible, and if sweepable parts became a volume that is not, goes back, keeps
// the walls between them and starts again. Returns false, with the parts still apart, if nothing
// can be joined.
bool Tree::AutoMerge() {
  ZavFaceHashTable toKeep = FindGivenWalls();
  const int apart = GetStep();
  for (;;) {
    // The parts need their verdicts before the join, since FindNeededWalls compares them with the
    // verdict on the joined volume.
    CompleteLeaves();
    const std::vector<Node*> parts = GetLeaves();
    if (!Join(toKeep)) return false;
    const ZavListPtrZavFace needed = FindNeededWalls(parts);
    if (needed.IsEmpty()) return true;
    RollBack(apart);
    toKeep.Insert(needed);
  }
}

// Between volumes that could be swept one by one, but not as the one that they have become.
ZavListPtrZavFace Tree::FindNeededWalls(const std::vector<Node*>& parts) {
  CompleteLeaves();
  ZavListPtrZavFace walls;
  for (const Node* leaf : GetLeaves()) {
    std::vector<const Node*> joined;
    // A leaf that was not joined finds no parts here, so it adds no walls even though all_of is
    // true for an empty list.
    for (const Node* part : parts)
      if (!part->pieces.empty() && part->pieces.front().get() == leaf) joined.push_back(part);
    if (leaf->IsSweepable() ||
        !std::all_of(joined.begin(), joined.end(), [](const Node* part) { return part->IsSweepable(); }))
      continue;
    for (std::size_t i = 0; i < joined.size(); ++i)
      for (std::size_t j = 0; j < i; ++j) walls.Append(GetFacesOf(*joined[i]).Intersection(GetFacesOf(*joined[j])));
  }
  return walls;
}

bool Tree::Join(const ZavFaceHashTable& toKeep) {
  const auto merger = ZavCreatefynAPAutoMergerOpe(_Run.GetFactory(), _Run.GetOwnTopData(), *GetLatestGlobalBody(),
                                                  *_Run.GetPersistentCellInfra());
  merger->SetToKeepFaceHT(toKeep);
  if (_Run.RunInside(*merger) != 0) return false;
  return AddJoined(merger->GetResultPersistentBody());
}

bool Tree::JoinSome(const std::vector<const Node*>& parts) {
  ZavFaceHashTable known;
  ZavListPtrZavFace between;
  // A face met for the second time lies between two of the parts: faces 1, 2 and 2, 3 leave 2 to
  // be removed.
  for (const Node* part : parts)
    for (ZavFace* face : GetFacesOf(*part))
      if (!known.Insert(face)) between.Append(face);
  ZavHoxJournalList journal(_Run.GetSoftwareConfiguration());
  const ZavTopData data(_Run.GetSoftwareConfiguration(), &journal);
  const auto merger = ZavCreateJexVolumeMergerOpe(_Run.GetFactory(), &data, GetLatestGlobalBody()->GetBody(), between);
  return AddJoined(_Run.GetPersistentCellInfra()->RunTopOperator(merger.get(), {GetLatestGlobalBody()},
                                                                 _Run.GetPersistentContext()));
}

// Takes over a merged body as a new step, or returns false and leaves the tree unchanged. On
// success each part that vanished gets the joined node as its piece, shared with the others.
bool Tree::AddJoined(ZavPersistentBody* merged) {
  if (!merged || merged == GetLatestGlobalBody()) return false;
  const std::vector<Node*> leaves = GetLeaves();
  const ZavListPtrZavCell volumes = GetNewVolumes(GetLatestGlobalBody(), merged);
  ZavListPtrZavCell parts;
  for (const Node* leaf : leaves)
    if (!merged->Contains(leaf->volume)) parts.Append(leaf->volume);
  const std::vector<ZavListPtrZavCell> partsOf = FindPieces(volumes, parts);
  int nbFound = 0;
  for (const ZavListPtrZavCell& each : partsOf) nbFound += each.Size();
  // Each vanished volume must be found in a new one. If three are gone and only two are found, the
  // third would stay a leaf without a volume in the body, so the merged body is given up.
  if (nbFound < parts.Size()) {  // nobody could tell what became of the others
    _Run.GetPersistentCellInfra()->RemoveBody(merged);
    return false;
  }
  _Steps.push_back(merged);
  for (int i = 1; i <= volumes.Size(); ++i) {
    const std::shared_ptr<Node> joined = MakeNode(volumes[i]);
    for (Node* leaf : leaves)
      if (partsOf[i - 1].Contains(leaf->volume)) leaf->pieces.push_back(joined);
  }
  return true;
}

// --- Judging ----------------------------------------------------------------------------------------------------

// A volume that confuses who looks at it cannot be swept, and the others are cut.
void Tree::CheckSweepability(Node& node) {
  // Leaves node.sweepable set unless it throws, but node.elements can still be null after an
  // error, so users of the elements have to check them.
  try {
    if (!node.elements) node.elements = HuntElements(_Run, *node.body);
    if (node.elements)
      node.sweepable = JudgeVolume(_Run, *GetLatestGlobalBody(), *node.body, GetLeafBodies(false), node.elements.get());
  } catch (const ZavError& error) {
    if (error.IsInterruption()) throw;
  }
  // A stopped run may have left the judgement half done, so it must not be taken for a verdict.
  if (_Run.IsStopped()) ZAV_THROW(Interrupt);
  if (!node.sweepable) node.sweepable = std::make_unique<ZavfynAPSweepableBody>(node.body->GetBody());
}

void Tree::CompleteLeaves() {
  for (Node* leaf : GetLeaves())
    if (!leaf->sweepable) CheckSweepability(*leaf);
}

bool Tree::AreAllLeavesSweepable() {
  CompleteLeaves();
  const std::vector<Node*> leaves = GetLeaves();
  return std::all_of(leaves.begin(), leaves.end(),
                     [](const Node* leaf) { return leaf->isFrozen || leaf->IsSweepable(); });
}

ZavListPtrZavFace Tree::ComputeInconsistentInterfaces() {
  CompleteLeaves();
  const std::vector<Node*> leaves = GetLeaves();
  ZavListPtrZavfynAPSweepableBody volumes;
  // Same order as leaves, which is how agreed[i] finds its way back to its node. CompleteLeaves
  // has made sure that each leaf has a body to pass on.
  for (const Node* leaf : leaves) volumes.Append(leaf->sweepable.get());
  ZavListPtrZavFace faces;
  SweepableBodies agreed = AgreeOnDirections(_Run, *GetLatestGlobalBody(), volumes, faces);
  for (std::size_t i = 0; i < leaves.size(); ++i) {
    if (leaves[i]->elements) leaves[i]->elements->AddInconsistentSweepDirectionFaces(faces);
    leaves[i]->agreed = std::move(agreed[i]);
    // Lets the next Compute look at the volumes again, now with the inconsistent faces among their
    // elements.
    leaves[i]->isComputed = false;
  }
  return faces;
}

// --- Grades -----------------------------------------------------------------------------------------------------

void Tree::GradeSweepableBodies() {
  const ZavEdgeHashTable given = GetGivenEdges();
  for (Node* leaf : GetLeaves())
    if (leaf->agreed && leaf->IsSweepable()) leaf->graded = GradeVolume(_Run, *leaf->agreed, given);
}

static bool IsTooShort(double length) {
  return length <= 10 * ZavGetDefaultTolerance().GetResolution();  // no mesh can follow
}

static bool IsTooNarrow(const ZavFace& face) {
  double border = 0;
  ZavListPtrZavCell edges;
  face.GetCells(1, edges);
  for (const ZavCell* edge : edges) border += static_cast<const ZavEdge*>(edge)->GetLength();
  // For a long strip this is close to its width: 100 by 0.01 gives 2 * 1 / 200.02, or about 0.01.
  // A square of 10 by 10 gives 200 / 40 = 5.
  return IsTooShort(2 * face.GetArea() / border);
}

// Edges that each stand for one of the input, and those across what was as narrow there: no cut made them short.
ZavEdgeHashTable Tree::GetGivenEdges() const {
  const auto imagesOf = [this](ZavCell* cell) {
    ZavListPtrZavCell images;
    _Run.GetPersistentCellInfra()->GetCellImages(cell, _Steps.front(), _Steps.back(), images);
    return images;
  };
  ZavListPtrZavEdge edges;
  ZavEdgeHashTable given;
  _Steps.front()->GetBody()->GetAllEdges(edges);
  // An edge that was split has several images, and none of these counts as given, as a cut may
  // have made them short.
  for (ZavEdge* edge : edges)
    if (const ZavListPtrZavCell images = imagesOf(edge); images.Size() == 1) given.Insert(images[1]->GetAsEdge());
  ZavListPtrZavFace faces;
  _Steps.front()->GetBody()->GetAllFaces(faces);
  for (ZavFace* face : faces) {
    if (!IsTooNarrow(*face)) continue;
    for (const ZavCell* piece : imagesOf(face)) {
      ZavListPtrZavCell borders;
      piece->GetCells(1, borders);
      for (ZavCell* border : borders)
        if (IsTooShort(border->GetAsEdge()->GetLength())) given.Insert(border->GetAsEdge());
    }
  }
  return given;
}

std::vector<const ZavfynAPSweepableBody*> Tree::GetGradedBodies() const {
  std::vector<const ZavfynAPSweepableBody*> graded;
  double grade;
  for (const Node* leaf : GetLeaves())
    if (leaf->graded && leaf->graded->GetBestQualityGrade(grade)) graded.push_back(leaf->graded.get());
  return graded;
}

// Each volume counts with its best direction and the worst volume decides: best grades of 0.9 and
// 0.6 give 0.6, which is a B. Without graded volumes it is 0, a D.
double Tree::GetGrade() const {
  const auto graded = GetGradedBodies();
  double worst = graded.empty() ? 0 : 1;
  for (const ZavfynAPSweepableBody* volume : graded) {
    double best = 0;
    volume->GetBestQualityGrade(best);
    worst = std::min(worst, best);
  }
  return worst;
}

const char* Tree::GetGradeLetter() const {
  // The slack keeps a grade that rounding put just below a limit on the better side.
  const double worst = GetGrade(), slack = ZavGetDefaultTolerance().GetResolution();
  return worst >= 0.75 - slack ? "A" : worst >= 0.5 - slack ? "B" : worst >= 0.25 - slack ? "C" : "D";
}

// Returns the edges of the first best direction whose smallest length is too short to mesh, or an
// empty list. Negative lengths are passed over.
ZavListPtrZavEdge Tree::FindZeroLength(const ZavfynAPSweepableBody& graded) {
  double grade;
  ZavListPtrZavfynAPSweepDirection best;
  graded.GetBestQualityGrade(grade, &best);
  for (const ZavfynAPSweepDirection* direction : best) {
    const double length = direction->GetQualityData()->smallestConstraintSuperEdgeLength;
    if (length >= 0 && IsTooShort(length)) return direction->GetQualityData()->smallestConstraintSuperEdge.GetEdges();
  }
  return {};
}

bool Tree::HasZeroLength() const {
  return std::ranges::any_of(GetGradedBodies(), [](const auto* volume) { return !FindZeroLength(*volume).IsEmpty(); });
}

bool Tree::JoinAtZeroLength() {
  const std::vector<Node*> leaves = GetLeaves();
  const ZavFaceHashTable given = FindGivenWalls();
  for (Node* leaf : leaves) {
    double grade;
    if (!leaf->graded || leaf->isFrozen || !leaf->graded->GetBestQualityGrade(grade)) continue;
    const ZavListPtrZavEdge edges = FindZeroLength(*leaf->graded);
    // The wall has to touch one of the short edges, as only then does removing it help there, and
    // it must not be a given one, which also keeps frozen neighbours out.
    const auto isBeside = [&](const ZavFace* wall) {
      ZavListPtrZavCell borders;
      wall->GetCells(1, borders);
      return !given.Contains(wall) &&
             std::any_of(edges.begin(), edges.end(), [&](const ZavEdge* edge) { return borders.Contains(edge); });
    };
    for (const Node* other : leaves) {
      if (other == leaf || edges.IsEmpty()) continue;
      const ZavListPtrZavFace walls = GetFacesOf(*leaf).Intersection(GetFacesOf(*other));
      if (!std::any_of(walls.begin(), walls.end(), isBeside) || !JoinSome({leaf, other})) continue;
      // Infinity exceeds any effort left, so CutOneAsPlanned passes over the joined volume.
      leaf->pieces.front()->plannedWith = std::numeric_limits<double>::infinity();  // it would be the same cut again
      return true;
    }
  }
  return false;
}
