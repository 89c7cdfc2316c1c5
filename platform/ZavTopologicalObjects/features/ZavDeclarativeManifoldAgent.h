#pragma once
#include <memory>

#include "HRESULT.h"
#include "ZavHoxVirtual.h"
#include "ZavListPtrTypes.h"

class ZavCellManifoldOffsetCreator;
class ZavCellManifoldPatternCreator;
class ZavCellManifoldsManager;
class ZavChamferManifoldCreatorInfraContext;
class ZavDraftManifoldCreatorInfraContext;
class ZavFilletManifoldCreatorInfraContext;
class ZavHoxJournalList;
class ZavLiveBody;
class ZavPersistentCellCellFollower;
class ZavRecognizerContext;
class ZavSubdivisionRecognizer;

// Adds its share of the declarative representation of a body: recognises fillets, declares the ones that an edit
// rebuilt, builds patterns. A manager calls its agents in the order of their priority, lowest first.
class ZavDeclarativeManifoldAgent : public ZavHoxVirtual {
 public:
  ZavDeclarativeManifoldAgent();
  ~ZavDeclarativeManifoldAgent() override;

  // Works on the output body of the manager; E_FAIL fails the whole creation.
  virtual HRESULT CreateImageManifolds() = 0;
  virtual int GetPriority() const = 0;
  virtual std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const = 0;  // without manager and follower
  virtual bool IsAllowedToWorkOnCellManifoldWithoutAdvancedParentDeclarativeManifold() const { return true; }

  virtual ZavFilletManifoldCreatorInfraContext* GetAsFilletManifoldCreatorInfraContext() { return nullptr; }
  virtual ZavChamferManifoldCreatorInfraContext* GetAsChamferManifoldCreatorInfraContext() { return nullptr; }
  virtual ZavDraftManifoldCreatorInfraContext* GetAsDraftManifoldCreatorInfraContext() { return nullptr; }
  virtual ZavCellManifoldOffsetCreator* GetAsCellManifoldOffsetCreator() { return nullptr; }
  virtual ZavCellManifoldPatternCreator* GetAsCellManifoldPatternCreator() { return nullptr; }
  virtual ZavSubdivisionRecognizer* GetAsSubdivisionRecognizer() { return nullptr; }

  // Given by the manager before the call.
  void SetManager(ZavCellManifoldsManager* manager) { _Manager = manager; }
  ZavCellManifoldsManager* GetManager() const { return _Manager; }

  void SetRecognizerContext(ZavRecognizerContext* context) { _Context = context; }  // stays the caller's
  ZavRecognizerContext* GetRecognizerContext() const { return _Context; }
  void SetCellFollower(std::unique_ptr<ZavPersistentCellCellFollower> follower);
  ZavPersistentCellCellFollower* GetCellFollower() const { return _Follower.get(); }
  ZavPersistentCellCellFollower* GetAsPersistentCellCellFollower() const { return _Follower.get(); }

 protected:
  // A copy has neither manager nor follower.
  ZavDeclarativeManifoldAgent(const ZavDeclarativeManifoldAgent& other);
  template <class T>
  static std::unique_ptr<ZavDeclarativeManifoldAgent> CloneOf(const T& agent) {
    return std::unique_ptr<T>(new T(agent));
  }

 private:
  ZavCellManifoldsManager* _Manager = nullptr;
  ZavRecognizerContext* _Context = nullptr;
  std::unique_ptr<ZavPersistentCellCellFollower> _Follower;
};
