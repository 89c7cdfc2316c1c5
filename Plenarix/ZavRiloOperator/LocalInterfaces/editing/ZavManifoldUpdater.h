#pragma once
#include <functional>
#include <memory>

#include "ZavHoxnull.h"
#include "ZavManifoldParameter.h"
#include "ZavPersistentCell.h"
#include "ZavfynManifoldEditorUtilities.h"

class ZavfynPersistentContext;
class ZavRiloInfra;

// Holds the values of some features of a body, all of one kind, and brings the body in line with those that an edit has
// changed. This base is enough for features that are built again anyway, as fillets and chamfers are: the redo reads
// their new values.
class ZavManifoldUpdater {
 public:
  using Parameters = ZavfynManifoldEditorUtilities::Parameters;

  ZavManifoldUpdater(ZavPersistentBody* body, const ZavListPtrZavDeclarativeManifold& features)
      : _Body(body), _Features(features) {}
  virtual ~ZavManifoldUpdater() = default;
  // What the creators of the kinds share.
  template <class Updater>
  static std::unique_ptr<Updater> Create(ZavPersistentBody* body, const ZavListPtrZavDeclarativeManifold& features) {
    if (!IsLive(body)) return ZavHoxnull(), nullptr;
    return std::make_unique<Updater>(body, features);
  }

  virtual void ComputeParameters();
  const Parameters& GetParameters() const { return _Parameters; }
  // Takes over the state of a parameter that is the same as one here; E_FAIL when none is.
  HRESULT UpdateParameters(const ZavManifoldParameter& parameter);
  // Puts a parameter of somebody else in the place of the same one here; false when there is none.
  bool ShareParameter(ZavManifoldParameter& parameter);
  // Lets values that exclude each other follow the latest change.
  virtual void PropagateParameterChanges() {}

  // Makes the changes on a body that came from the one of the features. The body itself when it has nothing to do, null
  // when it fails; the reason is then the infrastructure's last error.
  virtual ZavPersistentBody* ModifyBRep(ZavPersistentBody* body, ZavfynPersistentContext* context) { return body; }
  // The same once the features are back that came off for the edit.
  virtual ZavPersistentBody* ModifyWithFeatures(ZavPersistentBody* body, ZavfynPersistentContext* context) {
    return body;
  }
  virtual void UpdateDeclaration(ZavPersistentBody* result) {}  // what the result says of the features
  // For a preview that was stopped: the faces that move, in their new places. Null when there are none.
  virtual ZavPersistentBody* ShowInstances() const { return nullptr; }

 protected:
  ZavRiloInfra& GetInfra() const;
  ZavPersistentBody* GetBody() const { return _Body; }
  const ZavListPtrZavDeclarativeManifold& GetFeatures() const { return _Features; }
  ZavListPtrZavManifoldParameter GetChangedParameters() const;
  // For two values that say the same in different ways: the one that was given last counts, and the other one follows.
  // Copies to a repeated feature come in the other order: first the given one.
  using Conversion = std::function<double(double)>;
  static void Match(ZavManifoldValue& one, ZavManifoldValue& other, const Conversion& toOther, const Conversion& toOne);
  // What became of faces of the features' body.
  ZavListPtrZavFace GetFacesNow(const ZavListPtrZavFace& faces, ZavPersistentBody* body) const;

  Parameters _Parameters;

 private:
  static bool IsLive(ZavPersistentBody* body);

  ZavPersistentBody* _Body;
  ZavListPtrZavDeclarativeManifold _Features;
};
