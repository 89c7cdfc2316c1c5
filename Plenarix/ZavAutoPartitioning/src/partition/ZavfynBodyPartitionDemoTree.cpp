/*
 * Turns a finished partition into a series of frames in which the volumes drift apart level by
 * level and then close up again. The constructor walks the tree to record depths and parents, and
 * from these works out how far each node moves. GetDemoBodies then only reads these results, picks
 * the nodes that stand for each level and puts moved, coloured bodies into the frames. Nodes are
 * known by their address, so the tree must stay alive and in place as long as this object is used.
 */
#include "ZavfynBodyPartitionDemoTree.h"

#include <cmath>

#include "ZavMathTransformation.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynUtilDebug.h"

using DemoTree = ZavfynBodyPartitionDemoTree;

// Also the number of closing frames at the end.
static constexpr int FramesPerLevel = 3;

DemoTree::ZavfynBodyPartitionDemoTree(const Node& root) : _Root(root) {
  SetDepth(root, 0);
  for (const auto& [node, actor] : _Actors) _Depth = std::max(_Depth, actor.depth);
  // Needs the finished walk: every node is already a key, so Explode changes values but adds no
  // entries while this loop runs.
  for (const auto& [node, actor] : _Actors) Explode(*node);
}

// The longest way from the root.
void DemoTree::SetDepth(const Node& node, int depth) {
  int& known = _Actors[&node].depth;
  // A node reached at depths 1 and 3 keeps 3. Its pieces are walked again each time, since they
  // may sink with it.
  known = std::max(known, depth);
  for (const std::shared_ptr<Node>& piece : node.pieces) {
    std::vector<const Node*>& parents = _Actors[piece.get()].parents;
    // Repeated visits would enter the same parent twice, and two parents mean a joined volume in
    // GetDemoBodies.
    if (std::find(parents.begin(), parents.end(), &node) == parents.end()) parents.push_back(&node);
    SetDepth(*piece, depth + 1);
  }
}

// --- Where everything goes --------------------------------------------------------------------------------------

static ZavMathPoint CentreOf(const ZavfynBodyPartitionAdvancedTree::Node& node) {
  ZavListPtrZavVertex vertices;
  node.body->GetBody()->GetAllVertices(vertices);
  ZavMathVector sum;
  for (const ZavVertex* vertex : vertices) sum += vertex->GetPoint() - ZavMathPoint();
  // The mean of the vertices, not the centre of mass; a body without vertices counts as lying at
  // the origin.
  return vertices.IsEmpty() ? ZavMathPoint() : ZavMathPoint() + sum / vertices.Size();
}

// A volume joined from two pieces of the starting node is counted 2.
void DemoTree::CountPaths(const Node& node, std::map<const Node*, int>& counts) const {
  ++counts[&node];
  for (const std::shared_ptr<Node>& piece : node.pieces) CountPaths(*piece, counts);
}

// What can be reached in several ways gets its share of each.
void DemoTree::Push(const Node& node, const ZavMathVector& way, const std::map<const Node*, int>& counts) {
  for (const std::shared_ptr<Node>& piece : node.pieces) {
    // If one parent moves by 4 along x and the other by -2, a volume joined from both inherits 4/2
    // - 2/2 = 1.
    _Actors[piece.get()].inherited += way / counts.at(piece.get());
    Push(*piece, way, counts);
  }
}

// Pieces move away from their common middle as far as they lie from it.
void DemoTree::Explode(const Node& node) {
  if (node.pieces.empty()) return;
  ZavMathVector sum;
  for (const std::shared_ptr<Node>& piece : node.pieces) sum += CentreOf(*piece) - ZavMathPoint();
  const ZavMathPoint middle = ZavMathPoint() + sum / static_cast<double>(node.pieces.size());
  std::map<const Node*, int> counts;
  CountPaths(node, counts);
  for (const std::shared_ptr<Node>& piece : node.pieces) {
    // With centres at x = 2 and 6 the middle is 4, so the pieces move by -2 and 2 and their
    // distance doubles.
    const ZavMathVector way = CentreOf(*piece) - middle;
    _Actors[piece.get()].own += way / counts.at(piece.get());
    // Everything below must travel along, or deeper pieces would start away from their parent.
    Push(*piece, way, counts);
  }
}

// --- Frames -----------------------------------------------------------------------------------------------------

// What stands for the partition at this level: also leaves that lie higher.
void DemoTree::CollectAt(const Node& node, int level, std::vector<const Node*>& nodes) const {
  bool goesOn = false;
  if (_Actors.at(&node).depth < level)
    for (const std::shared_ptr<Node>& piece : node.pieces) {
      // A joined volume waits for its longest way; if all pieces wait, the node itself is shown.
      if (_Actors.at(piece.get()).depth > level) continue;
      CollectAt(*piece, level, nodes);
      goesOn = true;
    }
  if (!goesOn && std::find(nodes.begin(), nodes.end(), &node) == nodes.end()) nodes.push_back(&node);
}

void DemoTree::Show(const Node& node, const ZavMathVector& at, const Node& colours, double share,
                    ZavGeoFactory& factory, ZavListPtrZavBody& frame) const {
  constexpr int Sweepable[] = {15, 15, 0}, Unsweepable[] = {15, 8, 2};
  const std::vector<const Node*>& parents = _Actors.at(&colours).parents;
  const int(&from)[3] = (parents.empty() ? colours : *parents.front()).IsSweepable() ? Sweepable : Unsweepable;
  const int(&to)[3] = colours.IsSweepable() ? Sweepable : Unsweepable;
  // Blends from the first parent's colour to the node's own, rounded. From unsweepable to
  // sweepable at a third, green is 8 * 2/3 + 15 / 3 = 10.33, so 10.
  const auto channel = [&](int i) { return static_cast<int>(std::floor(from[i] * (1 - share) + to[i] * share + 0.5)); };
  ZavBody* moved = ZavfynBodyUtil::TransformBody(node.body->GetBody(), ZavMathTransformation(at), &factory);
  ZavListPtrZavFace faces;
  moved->GetAllFaces(faces);
  ZavfynUtilDebug::PutColorOnList(faces, channel(0), channel(1), channel(2));
  frame.Append(moved);
}

// Gives three frames per level, level 0 included, and three for closing: a depth of 2 makes 12.
DemoTree::Frames DemoTree::GetDemoBodies(ZavGeoFactory& factory) const {
  Frames frames;
  std::vector<const Node*> nodes;
  for (int level = 0; level <= _Depth; ++level) {
    nodes.clear();
    CollectAt(_Root, level, nodes);
    for (int i = 1; i <= FramesPerLevel; ++i) {
      const double share = static_cast<double>(i) / FramesPerLevel;
      ZavListPtrZavBody& frame = frames.emplace_back();
      for (const Node* node : nodes) {
        const Actor& actor = _Actors.at(node);
        // Only nodes new at this level are on the move; higher leaves stay where they arrived.
        const double way = actor.depth == level ? share : 1;
        if (actor.parents.size() < 2) {
          Show(*node, actor.own * way + actor.inherited, *node, share, factory, frame);
          continue;
        }
        // Until the closing frames a joined volume is shown by its parents' bodies, sliding from
        // their own places to the common one.
        for (const Node* parent : actor.parents)  // which were joined
          Show(*parent, actor.GetPlace() * way + _Actors.at(parent).GetPlace() * (1 - way), *node, share, factory,
               frame);
      }
    }
  }
  // Uses the nodes left from the last level. The factors 2/3, 1/3 and 0 bring everything back to
  // where it was.
  for (int i = FramesPerLevel - 1; i >= 0; --i) {
    ZavListPtrZavBody& frame = frames.emplace_back();
    for (const Node* node : nodes)
      Show(*node, _Actors.at(node).GetPlace() * (static_cast<double>(i) / FramesPerLevel), *node, 1, factory, frame);
  }
  return frames;
}
