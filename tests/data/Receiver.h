/*
 * Stands in for an operator under test data: whatever input contexts hand over is turned into text
 * and added to one string, and nothing is built from it. Each Append or Set method passes its
 * arguments to Note, which lets Line write them in order through the Write overloads. A test can
 * then compare the string with lines made by the same function.
 */
#pragma once
#include <string>

#include "Solids.h"
#include "ZavRiloShapeExtTopOperator.h"
#include "ZavRiloShapeOperator.h"
#include "ZavfynCircularShapeContext.h"
#include "ZavfynDraftContext.h"
#include "ZavfynFillInputData.h"
#include "ZavfynLiveCornerFaceContext.h"
#include "ZavfynLiveExtrapolContext.h"
#include "ZavfynParallelInputData.h"
#include "ZavfynReplaceFaceContext.h"
#include "ZavfynSplitContext.h"
#include "ZavfynThicknessFaceContext.h"

// An operator on a block that takes inputs of every kind, and writes down what it got.
class Receiver : public ZavRiloShapeExtTopOperator,
                 public ZavfynThicknessFaceContext::Receiver,
                 public ZavfynCircularShapeContext::Receiver,
                 public ZavfynLiveCornerFaceContext::Receiver,
                 public ZavfynLiveExtrapolContext::Receiver,
                 public ZavfynReplaceFaceContext::Receiver,
                 public ZavfynDraftContext::Receiver,
                 public ZavfynSplitContext::Receiver,
                 public ZavfynFillInputData::Receiver,
                 public ZavfynParallelInputData::Receiver {
 public:
  // The scene lends its factory and configuration by address, so it has to outlive the operator.
  Receiver(Scene& scene, ZavBody* body)
      : ZavRiloShapeExtTopOperator(&scene.factory, ZavListPtrZavBody{body}, &scene.configuration) {}
  int RunPersistentOperator() override { return 0; }
  void GetListOfMovingCellAreaOnInput(std::vector<ZavListPtrZavCell>&) override {}

  // Grows by one line for each input, in the order of arrival, and is not emptied here.
  std::string taken;

  void AppendThicknessFaceInputData(const ZavListPtrZavFace& faces, double value) override { Note(faces, value); }
  void AppendCircularShapeInputData(const ZavListPtrZavFace& faces, double value, int mode) override {
    Note(faces, value, mode);
  }
  // Wrapped in a list so that the vertex is written by its tag, as the overload for lists does.
  void AppendVertex(ZavVertex* vertex, double value) override { Note(ZavListPtrZavVertex{vertex}, value); }
  void AppendCells(const ZavListPtrZavCell& cells, double value, int type) override { Note(cells, value, type); }
  void AppendEdgesUpToTarget(const ZavListPtrZavEdge& edges, ZavBody* target) override { Note(edges, target); }
  void AppendReplaceFaceInputData(const ZavListPtrZavFace& faces, ZavBody* skin, const ZavListPtrZavFace* further,
                                  const ZavHoxJournalList* journal) override {
    // -1 stands for a list or journal that was not given, and so differs from an empty one, which
    // gives 0.
    Note(faces, skin, further ? further->Size() : -1, journal ? journal->GetNbItems() : -1);
  }
  void SetTrustMatterSideMode(bool trust) override { Note(trust); }

  void AppendInputDomain(const ZavfynDraftInputData::Data& domain) override {
    Note(domain.faces, domain.angle, domain.neutralFaces, domain.neutralWire,
         domain.neutralPlane ? domain.neutralPlane->GetOrigin().GetZ() : -1, domain.option);
  }
  void AppendSplitInputData(const ZavListPtrZavFace& faces, ZavBody* blade,
                            const ZavfynSplitInputData::Modes& modes) override {
    // Only the number of faces is kept here, not their tags.
    Note(faces.Size(), blade, modes.splitType, modes.selectionMode, modes.extrapolationMode);
  }
  void AppendEdgeSet(const ZavfynFillInputData::Data& hole) override {
    Note(hole.edges, hole.modes.Size(), hole.innerEdges, hole.innerModes.Size());
  }
  void AppendFaces(ZavBody* body, const ZavListPtrZavFace& faces, double offset, int instances) override {
    Note(body, faces, offset, instances);
  }
  void AppendEdges(ZavBody* body, const ZavListPtrZavEdge& edges, double offset, int instances,
                   ZavBody* support) override {
    Note(body, edges, offset, instances, support);
  }

  // Tags of objects, and values; a line for each input.
  template <class... Values>
  static std::string Line(const Values&... values) {
    ZavHoxOutput line;
    (Write(line, values), ...);
    line << "\n";
    return line.GetText();
  }

 private:
  template <class... Values>
  void Note(const Values&... values) {
    taken += Line(values...);
  }
  template <class T>
  static void Write(ZavHoxOutput& line, const ZavListPtr<T>& objects) {
    // An empty list leaves no trace in the line. The objects themselves must not be null.
    for (const T* object : objects) line << "#" << object->GetTag() << " ";
  }
  // A null body is written as 0, so that an input without one can still be noted.
  static void Write(ZavHoxOutput& line, const ZavBody* body) { line << "body #" << (body ? body->GetTag() : 0) << " "; }
  // Whole numbers and truth values come here too, by conversion: true is written as the number 1.
  static void Write(ZavHoxOutput& line, double value) { line << value << " "; }
};
