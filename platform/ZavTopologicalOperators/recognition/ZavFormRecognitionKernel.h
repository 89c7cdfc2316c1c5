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
  // The hole, pocket, pad or boss that a face is a part of; null for none.
  const FormFeature* FormOfFace(const TopoDS_Face& face) {
    for (const FormFeature& form : Forms())
      for (const TopoDS_Face& own : form.faces)
        if (own.IsSame(face)) return &form;
    return nullptr;
  }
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
