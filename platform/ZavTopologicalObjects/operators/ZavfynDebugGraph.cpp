/*
 * Collects Graphviz statements as text and writes them out as one digraph only when the object is
 * destroyed, so no file exists while the graph is still being built.
 */
#include "ZavfynDebugGraph.h"

#include <fstream>

#include "ZavBody.h"
#include "ZavfynProjectPilot.h"

std::unique_ptr<ZavfynDebugGraph> ZavfynDebugGraph::CreateIfAskedFor() {
  const char* path = ZavMathDebug::stringGetEnv("DebugGraph");
  return path ? std::make_unique<ZavfynDebugGraph>(path) : nullptr;
}

// The color is the index into the names, so their order must follow the enum: PaleSuccess is 3 and
// gives "honeydew".
const char* ZavfynDebugGraph::GetStrFromColor(Color color) {
  constexpr const char* Names[] = {"firebrick3", "forestgreen", "mistyrose", "honeydew", "mediumpurple", "#cfa0e9"};
  return Names[color];
}

// Replaces each character once, in a single pass, so the ampersand of an inserted entity is not
// escaped again.
static std::string AsHtml(const std::string& text) {
  std::string html;
  for (const char character : text)
    html += character == '&'   ? "&amp;"
            : character == '<' ? "&lt;"
            : character == '>' ? "&gt;"
                               : std::string(1, character);
  return html;
}

// The role is part of the node's name: tag 7 gives "body7" or "whole7". An edge reaches a
// configured node only when it is given the same role.
void ZavfynDebugGraph::AddNode(const ZavBody& body, Role role) {
  _Text += (role == Itself ? "body" : "whole") + std::to_string(body.GetTag());
}

// Only the body's name is escaped. The rows go in as they are, so callers escape plain text in
// them.
void ZavfynDebugGraph::AddNodeConfig(const ZavBody& body, Color border, Color background, const std::string& rows,
                                     Role role) {
  const std::string name = AsHtml(body.GetName()) + " #" + std::to_string(body.GetTag());
  AddNode(body, role);
  _Text += std::string(" [shape=plain, label=<<TABLE COLOR=\"") + GetStrFromColor(border) + "\" BGCOLOR=\"" +
           GetStrFromColor(background) + "\"><TR><TD>" + name + "</TD></TR>" + rows + "</TABLE>>]";
  AddEOL();
}

ZavfynDebugGraph::~ZavfynDebugGraph() {
  if (!_Text.empty()) std::ofstream(_Path) << "digraph {\n" << _Text << "}\n";
}
