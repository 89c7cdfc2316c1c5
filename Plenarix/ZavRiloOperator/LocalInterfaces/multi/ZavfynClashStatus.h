#pragma once
#include <array>
#include <memory>
#include <string>

#include "HRESULT.h"
#include "ZavClashSolverOption.h"
#include "ZavHoxJournalList.h"
#include "ZavListPtrTypes.h"

class ZavGeoFactory;
class ZavHoxOutput;
class ZavMathStream;
class ZavPersistentCellInfra;
class ZavRiloShapeBodySystem;
class ZavSoftwareConfiguration;

// Whether bodies that were edited together clash with others now, which ways out there are, and which one the caller
// chose.
class ZavfynClashStatus : public ZavHoxVirtual {
 public:
  virtual bool ClashDetected() const = 0;
  // With the number of bodies to create, which only options that create systems have. The number stays when it is
  // false.
  virtual bool ClashOptionAvailable(int option, int& nbBodyToCreate) const = 0;
  virtual int GetSelectedClashOption() const = 0;
  virtual HRESULT SetSelectedClashOption(int option) = 0;
  virtual void SetForceToKeepDomainList(const ZavListPtrZavDomain& domains) = 0;
  virtual void SetForceToKeepDomainList_2(const ZavListPtrZavDomain& domains) = 0;
  virtual HRESULT SetDrawClosure(bool enable) = 0;
  virtual HRESULT SetCallJoin(bool enable, double toleranceFactor) = 0;
  virtual ZavBody* GetBodyForOperatorConstructor() const = 0;
  virtual void Stream(ZavMathStream& stream) const = 0;
  virtual void UnStream(ZavMathStream& stream, const ZavGeoFactory& factory,
                        ZavSoftwareConfiguration* configuration) = 0;
  virtual void Dump(ZavHoxOutput& output) const = 0;
  virtual void GetBodyList(ZavListPtrZavBody& toTest, ZavListPtrZavBody& forComparing) const = 0;

  // Writes down what differs.
  bool AreEqual(const ZavfynClashStatus* other, ZavHoxOutput& output) const;
  static std::string GetOptionName(int option);
};

// The status of one body, compared with an earlier state of it or with another body.
class ZavfynBodyClashStatus : public ZavfynClashStatus {
 public:
  static constexpr int NbOptions = 5;

  ZavfynBodyClashStatus() = default;  // to be read
  // Copies the journal, which leads from the previous body to the current one. The statuses of one system share it.
  ZavfynBodyClashStatus(ZavBody* toTest, ZavBody* forComparing, std::shared_ptr<ZavRiloShapeBodySystem> system,
                        const ZavHoxJournalList* journalBetweenBodies);

  bool ClashDetected() const override { return _State.clashDetected; }
  void SetClashDetected(bool detected) { _State.clashDetected = detected; }
  bool ClashOptionAvailable(int option, int& nbBodyToCreate) const override;
  void SetOptionAvailability(int option, bool available, int nbBodyToCreate = 0);
  bool HasOptionWithBodiesToCreate() const;
  int GetSelectedClashOption() const override { return _State.selectedOption; }
  HRESULT SetSelectedClashOption(int option) override { return _State.selectedOption = option, S_OK; }

  // Domains that stay, whatever the option. The second form makes one system of them where several would have been
  // made.
  void SetForceToKeepDomainList(const ZavListPtrZavDomain& domains) override { _State.domainsToKeep = domains; }
  void SetForceToKeepDomainList_2(const ZavListPtrZavDomain& domains) override;
  const ZavListPtrZavDomain& GetForceToKeepDomainList() const { return _State.domainsToKeep; }
  HRESULT SetDrawClosure(bool enable) override { return _State.drawClosure = enable, S_OK; }
  bool IsDrawClosureEnabled() const { return _State.drawClosure; }
  // The factor multiplies the resolution of the factory.
  HRESULT SetCallJoin(bool enable, double toleranceFactor) override;
  bool IsCallJoinEnabled() const;
  double GetCallJoinToleranceFactor() const { return _State.callJoinToleranceFactor; }

  ZavBody* GetBodyForOperatorConstructor() const override {
    return _State.toTest ? _State.toTest : _State.forComparing;
  }
  void GetBodyList(ZavListPtrZavBody& bodies) const;  // with those of the system
  void GetBodyList(ZavListPtrZavBody& toTest, ZavListPtrZavBody& forComparing) const override;
  const std::shared_ptr<ZavRiloShapeBodySystem>& GetBodySystem() const { return _State.system; }
  void SetBodySystem(std::shared_ptr<ZavRiloShapeBodySystem> system) { _State.system = std::move(system); }

  // Lets an edit follow the cells from the body for comparing to the body to test. Each body is taken in once.
  void CreatePersistentBodies(ZavPersistentCellInfra* infra);
  void GetPersistentBodies(ZavListPtrZavPersistentBody& bodies) const;
  ZavPersistentBody* GetPersistentBodyToTest() const { return _PersistentToTest; }  // null before
  const ZavHoxJournalList* GetJournalBetweenBodies() const { return _State.journal.get(); }
  ZavBody* GetBodyToTest() const { return _State.toTest; }
  ZavBody* GetBodyForComparing() const { return _State.forComparing; }

  void Stream(ZavMathStream& stream) const override;
  void UnStream(ZavMathStream& stream, const ZavGeoFactory& factory, ZavSoftwareConfiguration* configuration) override;
  void Dump(ZavHoxOutput& output) const override;

 private:
  struct State {
    ZavBody *toTest = nullptr, *forComparing = nullptr;
    std::shared_ptr<ZavRiloShapeBodySystem> system;
    std::shared_ptr<ZavHoxJournalList> journal;  // may be null
    bool clashDetected = false;
    int selectedOption = ZavClashSolver_Unknown;
    std::array<int, NbOptions> available{};  // 0 no, -1 yes, else the number of bodies to create
    ZavListPtrZavDomain domainsToKeep;
    bool drawClosure = true, callJoin = false;
    double callJoinToleranceFactor = 1;
  };
  State _State;
  ZavPersistentBody *_PersistentToTest = nullptr, *_PersistentForComparing = nullptr;
};
