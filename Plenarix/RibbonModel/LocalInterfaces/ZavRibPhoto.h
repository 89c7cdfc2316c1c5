#pragma once
#include <string>

#include "ZavCell.h"
#include "ZavRibObj.h"

// What can show ribbons as a body of their own, for traces. An error on the way leaves it without picture, never the
// caller without run.
class ZavRibPhoto : public ZavRibObj {
 public:
  using ZavRibObj::ZavRibObj;

  ~ZavRibPhoto() override;

  void SetObjects(const ZavListPtrZavRibObj& objects, int mode);  // mode 1
  void Extract();
  void SaveAs(const std::string& name);
  ZavBody* GetResultBody() const { return _ResultBody; }

 private:
  void CollectCells(ZavListPtrZavCell& cells) const;
  void Discard();

  ZavListPtrZavRibObj _Objects;
  ZavBody* _ResultBody = nullptr;
};
