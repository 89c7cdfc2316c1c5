#pragma once
#include <vector>

#include "ZavfynClashStatus.h"

// The clash statuses of the bodies that are edited together, as one: a question is put to each of them, and their
// answers are combined. Empty places, as old records may have them, are passed over.
class ZavfynSystemClashStatus : public ZavfynClashStatus {
 public:
  void Append(std::unique_ptr<ZavfynBodyClashStatus> status) { _Statuses.push_back(std::move(status)); }
  void GetAllBodyClashStatus(std::vector<ZavfynBodyClashStatus*>& statuses) const;  // appended, with empty places

  bool ClashDetected() const override;
  // Bodies are combined only where they clash; systems can be made anyway.
  bool ClashOptionAvailable(int option, int& nbBodyToCreate) const override;
  bool HasOptionWithBodiesToCreate() const;
  int GetSelectedClashOption() const override;  // the same for all, or an internal error
  HRESULT SetSelectedClashOption(int option) override;

  void SetForceToKeepDomainList(const ZavListPtrZavDomain& domains) override;
  void SetForceToKeepDomainList_2(const ZavListPtrZavDomain& domains) override;
  // Set everywhere; E_FAIL when one of them refuses or is missing.
  HRESULT SetDrawClosure(bool enable) override;
  HRESULT SetCallJoin(bool enable, double toleranceFactor) override;

  ZavBody* GetBodyForOperatorConstructor() const override;  // the first that one of them has
  void GetBodyList(ZavListPtrZavBody& bodies) const;        // with those of the system
  void GetBodyList(ZavListPtrZavBody& toTest, ZavListPtrZavBody& forComparing) const override;
  void CleanAllBodySystem();  // the systems go now, the statuses stay
  void CreatePersistentData(ZavPersistentCellInfra* infra);
  void GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const;

  void Stream(ZavMathStream& stream) const override;
  // Adds what is read to those that are there; nothing when the record is damaged.
  void UnStream(ZavMathStream& stream, const ZavGeoFactory& factory, ZavSoftwareConfiguration* configuration) override;
  void Dump(ZavHoxOutput& output) const override;

 private:
  template <class Action>
  void ForEach(const Action& action) const {
    for (const auto& status : _Statuses)
      if (status) action(*status);
  }
  std::vector<std::unique_ptr<ZavfynBodyClashStatus>> _Statuses;
};
