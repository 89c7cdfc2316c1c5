#pragma once

#include <memory>

class ZavDeclarativeContext;
class ZavHoxVirtual;
class ZavMathStream;
class ZavSoftwareConfiguration;

// How the features of a body are recognised and kept. A plain `ZavTopData` brings application 3, for edits of plain
// solids. One that was given a configuration has none: a filleted block is edited as if it had no fillets, unless
//
//   ZavDRepBehavior behavior(nullptr, ZavDRepBehavior::DirectEditing);
//   op->SetDRepBehavior(&behavior);  // stays yours, must outlive the run
class ZavDRepBehavior {
 public:
  enum Application {
    None = -1,
    General = 0,
    DirectEditing = 3,
    DirectEditingOfImports = 5,
    Defeaturing = 6,
    Patterns = 10
  };

  explicit ZavDRepBehavior(ZavDeclarativeContext* context = nullptr, int application = General, int originModeler = 0)
      : _Context(context), _Application(application), _OriginModeler(originModeler) {}

  int GetDeclarativeApplication() const { return _Application; }
  ZavDeclarativeContext* GetDeclarativeContext() const {
    return _Context;
  }  // the caller's; null without industry limits
  int GetDeclarativeOriginModeler() const { return _OriginModeler; }
  double GetMergeTolerance() const { return _MergeTolerance; }
  void SetMergeTolerance(double tolerance) { _MergeTolerance = tolerance; }
  static const char* GetApplicationName(int application) {  // null for none
    switch (application) {
      case General:
        return "General";
      case DirectEditing:
        return "DirectEditing";
      case DirectEditingOfImports:
        return "DirectEditingOfImports";
      case Defeaturing:
        return "Defeaturing";
      case Patterns:
        return "Patterns";
      default:
        return nullptr;
    }
  }
  // In the record of an operator. What is read belongs to `keeper`; null when there was none.
  static void Write(const ZavDRepBehavior* behavior, ZavMathStream& stream);
  static ZavDRepBehavior* Read(ZavMathStream& stream, ZavSoftwareConfiguration* configuration,
                               std::unique_ptr<ZavHoxVirtual>& keeper);

 private:
  ZavDeclarativeContext* _Context;
  int _Application, _OriginModeler;
  double _MergeTolerance = 0;
};

inline std::unique_ptr<ZavDRepBehavior> ZavPJexCreateDRepBehavior(ZavDeclarativeContext* context, int application,
                                                                  int originModeler = 0) {
  return std::make_unique<ZavDRepBehavior>(context, application, originModeler);
}
