#pragma once
#include "ZavBodyOperator.h"

// Takes faces out between the volumes of a body, so that neighbours become one. The others keep their cells.
class ZavJexVolumeMergerOpe : public ZavBodyOperator {
 public:
  ZavJexVolumeMergerOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavFace& between)
      : ZavBodyOperator(factory, data), _Body(body), _Between(between) {}

  // Receives which volumes each new one was made of; stays the caller's.
  void SetVolumeJournalList(ZavHoxJournalList* journal) { _VolumeJournal = journal; }

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Body;
  ZavListPtrZavFace _Between;
  ZavHoxJournalList* _VolumeJournal = nullptr;
};

inline std::unique_ptr<ZavJexVolumeMergerOpe> ZavCreateJexVolumeMergerOpe(ZavGeoFactory* factory,
                                                                          const ZavTopData* data, ZavBody* body,
                                                                          const ZavListPtrZavFace& between) {
  return ZavCreateBodyOperator<ZavJexVolumeMergerOpe>(factory, data, body, between);
}
