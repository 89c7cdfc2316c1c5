#pragma once

// What an operator tells a program that checks what it shows: whether previews of it may hold what no result may.
class ZavCX_AuthorizedAnomaliesForHoxOperator {
 public:
  void Activate_PreviewParameter(bool active = true) { _Active = active; }
  void Set_PreviewParameter(bool allowed) { _Allowed = allowed; }
  void AllowPreviewAnomalies() { Activate_PreviewParameter(), Set_PreviewParameter(true); }
  bool AllowsPreviewAnomalies() const { return _Active && _Allowed; }

 private:
  bool _Active = false, _Allowed = false;
};
