#pragma once
#include <TopTools_MapOfShape.hxx>
#include <algorithm>
#include <array>

#include "DrilledHolesKernel.h"
#include "OpenFormsKernel.h"
#include "ReliefKernel.h"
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
  const std::vector<DrilledHole>& Holes() {
    if (!_Holes) {
      _Holes = DrilledHoles(graph, Forms());
      for (const DrilledHole& hole : *_Holes)
        for (const TopoDS_Face& face : hole.form.faces) _Drilled.Add(face);
    }
    return *_Holes;
  }
  bool IsDrilled(const TopoDS_Face& face) { return Holes(), _Drilled.Contains(face); }
  // Whether something is nothing but holes that cross.
  bool IsDrilled(const FormFeature& form) {
    return std::ranges::all_of(form.faces, [&](const TopoDS_Face& face) { return IsDrilled(face); });
  }
  const OpenForms& Open(bool countsOutline = false) {
    std::optional<OpenForms>& open = _Open[countsOutline];
    if (open) return *open;
    std::vector<FormFeature> forms;
    std::ranges::copy_if(Forms(), std::back_inserter(forms), [&](const FormFeature& form) { return !IsDrilled(form); });
    for (const DrilledHole& hole : Holes()) forms.push_back(hole.form);
    open = RecogniseOpenForms(shape, graph, forms, countsOutline);
    return *open;
  }

  const std::vector<Extrusion>& Relief() {
    if (!_Relief) _Relief = ReliefOf(graph);
    return *_Relief;
  }

  const TopoDS_Shape shape;
  const FaceGraph graph;

 private:
  std::optional<std::vector<FormFeature>> _Forms;
  std::optional<std::vector<DrilledHole>> _Holes;
  TopTools_MapOfShape _Drilled;                   // their faces
  std::array<std::optional<OpenForms>, 2> _Open;  // without and with the grooves of an outline
  std::optional<std::vector<Extrusion>> _Relief;
};
