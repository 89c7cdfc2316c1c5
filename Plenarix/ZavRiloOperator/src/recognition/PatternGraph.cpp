/*
 * Writes a pattern of a live body as a directed graph in the DOT language of Graphviz.
 * DumpPatternGraph walks from the pattern group down through its instances, their parts and the
 * cell manifolds they hold, while Graph formats the lines and DumpReference adds the box for the
 * specification. Nodes are identified by kind and tag, so an edge can refer to an object wherever
 * its node is written. Edge colours tell the kinds of relation apart.
 */
#include "PatternGraph.h"

#include "ZavBody.h"
#include "ZavCellManifoldGroup.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavPatternManifoldAttribute.h"

namespace {

// Formats single DOT statements. It keeps only a reference to the output, which therefore has to
// outlive it.
class Graph {
 public:
  explicit Graph(ZavHoxOutput& output) : _Output(output) {}

  // The identifier of a node, for example CM7 for kind CM and tag 7. Edges must use the same kind
  // as the node, or DOT would create a second, unlabelled one.
  static std::string Name(const char* kind, const ZavGeometry* object) {
    return kind + std::to_string(object->GetTag());
  }
  void Line(const std::string& text) { _Output << text << "\n"; }
  void Node(const char* kind, const char* label, const ZavGeometry* object) {
    Line(Name(kind, object) + " [label=\"" + Name(label, object) + "\"]");
  }
  void Edge(const std::string& from, const std::string& to, const std::string& style) {
    Line(from + " -> " + to + " [" + style + "]");
  }
  template <class Objects>
  void Rank(const char* kind, const Objects& objects, const char* level) {
    // Puts the objects on one row with the given level node, as in {rank = same; CM4; CM9;
    // PatternCM; }. An empty list leaves the level node alone on its row.
    std::string names;
    for (const auto* object : objects) names += Name(kind, object) + "; ";
    Line("{rank = same; " + names + level + "; }");
  }

 private:
  ZavHoxOutput& _Output;
};

const char* KindOf(const ZavPatternManifoldSpecificationAttribute& specification) {
  const int type = specification.GetPatternType();
  return type == ZavPatternManifoldSpecificationAttribute::Translation ? "Translation Pattern "
         : type == ZavPatternManifoldSpecificationAttribute::Rotation  ? "Rotation Pattern "
                                                                       : "General Pattern ";
}

// The box of what all instances repeat.
void DumpReference(Graph& graph, const std::string& pattern,
                   const ZavPatternManifoldSpecificationAttribute& specification,
                   const ZavListPtrZavCellManifold& references) {
  std::string label = KindOf(specification);
  // Only a translation has its vector printed behind the kind.
  if (specification.GetPatternType() == ZavPatternManifoldSpecificationAttribute::Translation) {
    ZavHoxOutput vector;
    vector << specification.GetTranslation();
    label += vector.GetText();
  }
  // Graphviz draws a subgraph as a box only if its name begins with cluster. The brace opened here
  // is closed by the last line of this function.
  graph.Line("subgraph clusterref \n { \n style = filled; \n color = lightgrey; ");
  graph.Line("PatternSpec [shape=box, label=\"" + label + "\"]");
  graph.Edge(pattern, "PatternSpec", "color=green");
  ZavListPtrZavDomain domains;
  // Without a reference pattern the list stays empty, and the box shows just the specification and
  // whatever references were passed in.
  if (specification.GetReferencePattern()) specification.GetReferencePattern()->GetBody()->GetDomains(0, 3, domains);
  for (const ZavDomain* domain : domains) {
    graph.Node("Domain", "Domain#", domain);
    graph.Edge("PatternSpec", Graph::Name("Domain", domain), "color=black");
  }
  for (const ZavCellManifold* reference : references) {
    graph.Node("CM", "RefCM#", reference);
    graph.Edge("PatternSpec", Graph::Name("CM", reference), "color=black");
  }
  graph.Line("}");
}

}  // namespace

void DumpPatternGraph(const ZavCellManifoldGroup* pattern, const ZavBody* body, ZavHoxOutput* output) {
  // With any argument missing nothing is written, not even an empty graph.
  if (!pattern || !body || !output) return;
  Graph graph(*output);
  const std::string root = Graph::Name("Group", pattern);
  graph.Line("digraph ZavLiveBody {");
  // This chain of level nodes sets the order of the rows from top to bottom. The Rank calls below
  // tie the real nodes to it.
  graph.Line("PatternSpecAttr -> PatternAttr  -> PatternRefAttr  -> PatternCM -> PatternDef;");
  graph.Node("Group", "CMGroup#", pattern);
  graph.Rank("Group", ZavListPtr<const ZavCellManifoldGroup>{pattern}, "PatternSpecAttr");
  // Stays empty if the pattern has no specification, and then no manifold is treated as a
  // reference further down.
  ZavListPtrZavCellManifold references;
  if (const auto* specification = pattern->GetManifoldAttribute<ZavPatternManifoldSpecificationAttribute>()) {
    if (specification->GetReferencePattern()) specification->GetReferencePattern()->GetCellManifolds(-1, references);
    DumpReference(graph, root, *specification, references);
  }
  graph.Line("{rank = same; PatternSpec; PatternDef; }");

  ZavListPtrZavCellManifoldGroup parts;
  for (const ZavCellManifoldGroup* instance : pattern->GetChildren()) {
    graph.Node("Group", "CMGroup#", instance);
    const auto* mark = instance->GetManifoldAttribute<ZavPatternManifoldAttribute>();
    // An instance that carries the pattern attribute gets a green edge with its instance number,
    // and one without it a plain purple edge.
    graph.Edge(root, Graph::Name("Group", instance),
               mark ? "color=green, label=\"" + std::to_string(mark->GetInstance()) + "\"" : "color=purple");
  }
  graph.Rank("Group", pattern->GetChildren(), "PatternAttr");
  ZavListPtrZavCellManifold named;
  const auto node = [&](ZavCellManifold* manifold) {
    // References already have a node in the box, and writing them again would overwrite their
    // RefCM label. Other manifolds get their node at first sight, even if several groups hold
    // them, and named collects them for the last row.
    if (!references.Contains(manifold) && named.AppendIfAbsent(manifold)) graph.Node("CM", "CM#", manifold);
  };
  for (ZavCellManifold* own : pattern->GetCellManifolds()) {
    node(own);
    graph.Edge(root, Graph::Name("CM", own), "color=red");
  }
  // The second level of groups. They are gathered in parts for their own row and for the loop over
  // holders.
  for (const ZavCellManifoldGroup* instance : pattern->GetChildren())
    for (ZavCellManifoldGroup* part : instance->GetChildren()) {
      parts.Append(part);
      graph.Node("Group", "CMGroup#", part);
      graph.Edge(Graph::Name("Group", instance), Graph::Name("Group", part), "color=purple");
    }
  graph.Rank("Group", parts, "PatternRefAttr");
  // Instances and parts can both hold manifolds and carry a reference, so one loop serves the two
  // levels.
  ZavListPtrZavCellManifoldGroup holders = pattern->GetChildren();
  holders.Append(parts);
  for (const ZavCellManifoldGroup* holder : holders) {
    const std::string name = Graph::Name("Group", holder);
    for (ZavCellManifold* manifold : holder->GetCellManifolds()) {
      node(manifold);
      graph.Edge(name, Graph::Name("CM", manifold), "color=red");
    }
    const auto* mark = holder->GetManifoldAttribute<ZavPatternReferenceManifoldAttribute>();
    // An orange edge leads from a group to the manifold it names as its reference, while red edges
    // lead to the manifolds it holds.
    if (mark && mark->GetReference()) graph.Edge(name, Graph::Name("CM", mark->GetReference()), "color=orange");
  }
  // Can be written only now, when the manifolds of the pattern, its instances and its parts have
  // all been collected.
  graph.Rank("CM", named, "PatternCM");
  graph.Line("label = \"" + Graph::Name("ZavLiveBody#", body) + " - " + Graph::Name("CMGroup#", pattern) + "\"");
  graph.Line("}");
}
