/*
 * Runs form recognition on one shape only when first asked and keeps each result, so later calls
 * return the same object; asking for the open forms also triggers the plain ones.
 */
#pragma once
#include "OpenFormsKernel.h"
#include "ZavFormRecognition.h"

// Found when somebody asks for it.
struct ZavFormRecognition::Kernel {
  explicit Kernel(const TopoDS_Shape& shape) : shape(shape), graph(shape) {}

  const std::vector<FormFeature>& Forms() {
    if (!_Forms) _Forms = RecogniseForms(graph);
    return *_Forms;
  }
  // Takes its input through Forms(), so either method can be called first.
  const OpenForms& Open() {
    if (!_Open) _Open = RecogniseOpenForms(shape, graph, Forms());
    return *_Open;
  }

  const TopoDS_Shape shape;
  const FaceGraph graph;

 private:
  std::optional<std::vector<FormFeature>> _Forms;
  std::optional<OpenForms> _Open;
};
