// What developers see of a partition. None of it changes the result.

#include <cmath>

#include "ZavHoxDebug.h"
#include "ZavfynAPUtilities.h"
#include "ZavfynBodyPartitionAdvancedTree.h"
#include "ZavfynDebugGraph.h"
#include "ZavfynSweepableElementContext.h"

using Tree = ZavfynBodyPartitionAdvancedTree;
using Node = Tree::Node;

// A piece gets a number only below a frozen or computed node; below any other node it takes over
// the name it was given. Under a cut "R" the second piece becomes "R.2", and if that one is passed
// on uncut, its piece is "R.2" as well. A volume with several parents is named once per parent,
// and the last visit wins.
static void NamePieces(const Node& node, const std::string& name) {
  for (std::size_t i = 0; i < node.pieces.size(); ++i) {
    const bool isCut = node.isFrozen || node.isComputed;
    const std::string ofPiece = isCut ? name + "." + std::to_string(i + 1) : name;
    node.pieces[i]->body->GetBody()->SetName(ofPiece);
    NamePieces(*node.pieces[i], ofPiece);
  }
}

// The input keeps its own name.
void Tree::NameBodies() {
  NamePieces(GetRoot(), "R");
}

// Writes one entry per node and element context, and only where a cut failed. A node reached
// through several parents is described again for each.
static std::string DescribeRollBacksOf(const Node& node) {
  std::string text;
  // Tells by address which of the two contexts a cut came from. A cut without an element belongs
  // to neither, and a null context matches nothing.
  const auto isOf = [](const ZavfynBodyPartitionSignature& cut, const ZavfynSweepableElementContext* elements) {
    return cut.element && &cut.element->GetElementContext() == elements;
  };
  for (const bool ofFillets : {false, true}) {
    const ZavfynSweepableElementContext* elements = (ofFillets ? node.filletElements : node.elements).get();
    std::string failures;
    for (const ZavfynBodyPartitionSignature& each : node.forbidden)
      if (isOf(each, elements)) failures += std::to_string(each.element->GetNumber()) + ", ";
    // Without a failure there was nothing to roll back, so a success alone is not reported.
    if (failures.empty()) continue;
    text += "##RollBack -- On Body :" + std::to_string(node.body->GetBody()->GetTag()) +
            (ofFillets ? " Defeature" : " Basic") + "; Failure from SE : " + failures;
    // The cut that held is named only beside failures of its own context. Failures 3 and 5
    // followed by a success of 7 read "3, 5, Success from SE : 7"; had 7 come from the other
    // context, the entry would end after the failures.
    if (isOf(node.cut, elements)) text += "Success from SE : " + std::to_string(node.cut.element->GetNumber());
  }
  for (const std::shared_ptr<Node>& piece : node.pieces) text += DescribeRollBacksOf(*piece);
  return text;
}

std::string Tree::DescribeRollBacks() const {
  return DescribeRollBacksOf(_Root);
}

// Counts edges on the longest way down, so a leaf gives 0.
static int DepthOf(const Node& node) {
  int deepest = 0;
  for (const std::shared_ptr<Node>& piece : node.pieces) deepest = std::max(deepest, 1 + DepthOf(*piece));
  return deepest;
}

int Tree::GetDepth() const {
  return DepthOf(GetRoot());
}

// Only the root's own elements count, not those found on later pieces; 0 when it has no context.
int Tree::GetNbSweepableElements() const {
  return GetRoot().elements ? GetRoot().elements->GetNbSweepableElements() : 0;
}

// --- The graph --------------------------------------------------------------------------------------------------

// The steps in which a volume stood unchanged; the input itself is none.
static std::pair<int, int> GetSteps(const Node& node, int latest) {
  // A volume lasts until the step before its pieces appear, and a leaf until the latest one. Made
  // in step 2 and cut in step 5, it spans 2 to 4. The first piece speaks for all of them. The
  // range is empty when the input is cut in step 1: from 1 to 0.
  return {std::max(node.step, 1), node.pieces.empty() ? latest : node.pieces.front()->step - 1};
}

static void CollectStepBodies(const Node& node, int step, int latest, ZavListPtrZavPersistentBody& all,
                              ZavListPtrZavPersistentBody& sweepable) {
  const auto [first, last] = GetSteps(node, latest);
  // Stops at the first volume alive in this step, because what lies below it came later. Nodes
  // without a volume are passed through to their pieces.
  if (node.volume && first <= step && step <= last) {
    all.AppendIfAbsent(node.body);  // a volume that was joined lies below several others
    if (node.IsSweepable()) sweepable.AppendIfAbsent(node.body);
    return;
  }
  for (const std::shared_ptr<Node>& piece : node.pieces) CollectStepBodies(*piece, step, latest, all, sweepable);
}

// Returns table rows for the label. Being sweepable comes first, then the merger for leaves, and
// only what remains shows its attempts and steps.
static std::string DescribeNode(const Node& node, bool isMerged, int latest) {
  const auto inGreen = [](const std::string& text) {
    return "<TR><TD><FONT COLOR=\"forestgreen\" POINT-SIZE=\"14.0\">" + text + "</FONT></TD></TR>";
  };
  if (node.IsSweepable())
    return inGreen(node.agreed && !node.agreed->HasSweepDirection() ? "Sweepable Volume (Sweep Dir Issue)"
                                                                    : "Sweepable Volume");
  if (node.pieces.empty() && isMerged) return inGreen("AutoMerger");
  std::string steps;
  const auto [first, last] = GetSteps(node, latest);
  // Steps 2 to 4 become "2 / 3 / 4"; an empty range or a node without a volume leaves the text
  // empty, and then only the attempts are shown.
  for (int step = first; node.volume && step <= last; ++step)
    steps += (steps.empty() ? "" : " / ") + std::to_string(step);
  if (steps.empty()) return node.attempts;
  return node.attempts + "<TR><TD bgcolor=\"#cfa0e9\">In Global Body : " + steps + "</TD></TR>";
}

static void DrawPieces(const Node& node, bool isMerged, int latest, ZavfynDebugGraph& graph) {
  using Graph = ZavfynDebugGraph;
  const bool isSweepable = node.IsSweepable();
  graph.AddNodeConfig(*node.body->GetBody(), isSweepable ? Graph::Success : Graph::Failure,
                      isSweepable ? Graph::PaleSuccess : Graph::PaleFailure, DescribeNode(node, isMerged, latest));
  for (const std::shared_ptr<Node>& piece : node.pieces) {
    // One line of the graph: from, edge, to, end. The order of the calls matters.
    graph.AddNode(*node.body->GetBody()), graph.AddEdge(), graph.AddNode(*piece->body->GetBody()), graph.AddEOL();
    DrawPieces(*piece, isMerged, latest, graph);
  }
}

// Draws the tree of pieces first, then a chain of whole bodies, one for each step. _Steps must
// hold an entry for every step from 0 to GetStep().
void Tree::AddToDebugGraph(ZavfynDebugGraph& graph, bool isMerged) const {
  using Graph = ZavfynDebugGraph;
  DrawPieces(GetRoot(), isMerged, GetStep(), graph);
  for (int step = 0; step <= GetStep(); ++step) {
    const ZavBody& whole = *_Steps[step]->GetBody();
    std::string rows;
    // Step 0 is the input, with no predecessor to link to and no figures to show.
    if (step > 0) {
      ZavListPtrZavPersistentBody all, sweepable;
      CollectStepBodies(_Root, step, GetStep(), all, sweepable);
      // Bounding boxes stand in for true volumes, so this is an estimate: sweepable boxes of 30
      // within 40 in total give 75%.
      const double rate = 100 * ZavfynAPUtilities::ComputeBoundingBoxesVolume(sweepable) /
                          ZavfynAPUtilities::ComputeBoundingBoxesVolume(all);
      for (const std::string& text : {"Number of Volumes : " + std::to_string(all.Size()),
                                      "Sweepability Rate : " + std::to_string(std::lround(rate)) + "%"})
        rows +=
            "<TR><TD bgcolor=\"" + std::string(Graph::GetStrFromColor(Graph::PaleWhole)) + "\">" + text + "</TD></TR>";
      graph.AddNode(*_Steps[step - 1]->GetBody(), Graph::AllThereWas), graph.AddEdge();
      graph.AddNode(whole, Graph::AllThereWas), graph.AddEOL();
    }
    graph.AddNodeConfig(whole, Graph::Whole, Graph::Whole, rows, Graph::AllThereWas);
  }
}

// --- Traces and colours -----------------------------------------------------------------------------------------

static void WriteTracesOf(const Node& node) {
  // The suffix keeps the outcomes apart. Fillet elements are written only for nodes that did not
  // become sweepable.
  if (node.elements) node.elements->WriteTraceFile(node.IsSweepable() ? "_Sweepable" : "");
  if (node.filletElements && !node.IsSweepable()) node.filletElements->WriteTraceFile("_Defeature");
  for (const std::shared_ptr<Node>& piece : node.pieces) WriteTracesOf(*piece);
}

void Tree::WriteTraces() const {
  WriteTracesOf(_Root);
}

// From red to green for the worst to the best volumes that can be swept; the others are dark.
void Tree::ColorizeLeaves() const {
  for (const Node* leaf : GetLeaves()) {
    double grade = 0;
    // A missing grade must not pass for the worst one: grade stays 0 then, which would give pure
    // red, so isGraded selects yellow instead.
    const bool isGraded = leaf->graded && leaf->graded->GetBestQualityGrade(grade);
    // Expects a grade from 0 to 1, so that both channels stay within 0 to 15. A grade of 0.5 gives
    // green 7 after truncation and red 8.
    const int green = static_cast<int>(15 * grade);
    ZavListPtrZavFace faces;
    leaf->body->GetBody()->GetAllFaces(faces);
    for (ZavFace* face : faces)
      if (!leaf->IsSweepable())
        ZavHoxDebug::PutColor(face, 4, 4, 4);
      else if (isGraded)
        ZavHoxDebug::PutColor(face, 15 - green, green, 0);
      else
        ZavHoxDebug::PutColor(face, 15, 15, 0);
  }
}
