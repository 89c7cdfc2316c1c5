#pragma once
#include <optional>
#include <string>

#include "SharedPtr.h"
#include "ZavListPtrTypes.h"

class ZavBody;
class ZavDeclarativeManifold;
class ZavManifoldModification;

// Asks for a name of a feature, or of one of its values, or that the name goes.
class ZavDRepLabelRequest : public ZavCounted {
 public:
  ZavDRepLabelRequest(ZavBody* body, ZavDeclarativeManifold* manifold, const std::string& label,
                      std::optional<int> parameterKey = {})
      : _Body(body), _Manifold(manifold), _Label(label), _ParameterKey(parameterKey) {}
  virtual ZavManifoldModification* GetAsManifoldModification() { return nullptr; }  // null unless it changes a value
  ZavBody* GetBody() const { return _Body; }
  ZavDeclarativeManifold* GetManifold() const { return _Manifold; }
  const std::string& GetDRepLabel() const { return _Label; }
  const std::optional<int>& GetParameterKey() const { return _ParameterKey; }  // see ZavManifoldParameter

 private:
  ZavBody* _Body;
  ZavDeclarativeManifold* _Manifold;
  std::string _Label;
  std::optional<int> _ParameterKey;
};
