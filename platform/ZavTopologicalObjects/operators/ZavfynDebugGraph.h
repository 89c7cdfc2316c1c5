#pragma once
#include <memory>
#include <string>

class ZavBody;

// For developers: which bodies a run made of which, as a file that Graphviz draws ("dot -Tsvg"). The debug variable
// "DebugGraph" names the file; a later run writes it anew. Statements are written piece by piece:
//
//   graph.AddNodeConfig(piece, ZavfynDebugGraph::Success, ZavfynDebugGraph::PaleSuccess, "<TR><TD>Swept</TD></TR>");
//   graph.AddNode(whole), graph.AddEdge(), graph.AddNode(piece), graph.AddEOL();
class ZavfynDebugGraph {
 public:
  enum Color { Failure, Success, PaleFailure, PaleSuccess, Whole, PaleWhole };
  // The same body may stand in a graph twice: for itself, and for all that there was at a time.
  enum Role { Itself = -1, AllThereWas = 1 };

  static std::unique_ptr<ZavfynDebugGraph> CreateIfAskedFor();  // null while the variable is unset
  explicit ZavfynDebugGraph(std::string path) : _Path(std::move(path)) {}
  ~ZavfynDebugGraph();  // writes the file, unless nothing was added
  ZavfynDebugGraph(const ZavfynDebugGraph&) = delete;

  // The label is made of rows of an HTML table, below the body's name.
  void AddNodeConfig(const ZavBody& body, Color border, Color background, const std::string& rows, Role role = Itself);
  void AddNode(const ZavBody& body, Role role = Itself);
  void AddEdge() { _Text += " -> "; }
  void AddEOL() { _Text += ";\n"; }
  static const char* GetStrFromColor(Color color);

 private:
  std::string _Path, _Text;
};
