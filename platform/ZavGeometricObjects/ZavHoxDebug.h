#pragma once
#include "ZavGeometry.h"
#include "ZavfynTrace.h"

// Marks that developers leave on objects while they watch an edit: colours as attributes, the rest as lines of the
// trace. No operator reads them.
class ZavHoxDebug {
 public:
  struct Color {  // 0 to 15 each
    int red, green, blue;
    bool operator==(const Color&) const = default;
  };
  static void PutColor(ZavGeometry* object, int red, int green, int blue) {
    if (object) object->PutAttribute("Color", Color{red, green, blue});
  }
  static const Color* GetColor(const ZavGeometry* object) {
    return object ? object->FindAttribute<Color>("Color") : nullptr;
  }

  static void Show(const ZavGeometry* object) { Tell("show", object); }
  static void NoShow(const ZavGeometry* object) { Tell("hide", object); }
  static void CheckPoint(const std::string& name) { FYNTraceMessage1Run("check point " + name); }

 private:
  static void Tell(const char* what, const ZavGeometry* object) {
    if (object && GetFYNTraceOuput()) FYNTraceMessage1Run(what + (" " + std::to_string(object->GetTag())));
  }
};
