#pragma once
#include <cstdint>

#include "ZavCellManifoldGroup.h"
#include "ZavMathStream.h"

// What a group of the sheet layer is: a wall or a bend of a folded sheet, with both its sides.
class ZavSheetManifoldAttribute : public ZavManifoldAttribute {
 public:
  enum Kind : int { Wall, Bend };
  ZavSheetManifoldAttribute() = default;
  ZavSheetManifoldAttribute(Kind kind, double thickness) : _Kind(kind), _Thickness(thickness) {}
  static const ZavCellManifoldGroupLayer* GetLayer() { return ZavCellManifoldGroupLayerCatalog::FindLayer("Sheet"); }

  Kind GetKind() const { return _Kind; }
  double GetThickness() const { return _Thickness; }

  const char* GetName() const override { return "Sheet"; }
  void Write(ZavMathStream& stream) const override {
    stream.WriteLong(_Kind, "Kind");
    stream.WriteDouble(_Thickness, "Thickness");
  }
  void Read(ZavMathStream& stream, const ZavGeoFactory& factory) override;

 private:
  Kind _Kind = Wall;
  double _Thickness = 0;
};
