#pragma once

// Settings of the filter that checks results: which anomalies a preview may keep.
class ZavCX_AuthorizedAnomaliesForHoxOperator {
 public:
  void Activate_PreviewParameter(bool active = true) { _Active = active; }
  void Set_PreviewParameter(bool allowed) { _Allowed = allowed; }
  bool AllowsPreviewAnomalies() const { return _Active && _Allowed; }

 private:
  bool _Active = false, _Allowed = false;
};
