#pragma once
#include <Eigen/Core>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "QelErrorMessage.h"
#include "ZavJexJsonObject.h"
#include "ZavJexJsonParser.h"
#include "ZavMathPoint.h"

// How the feature model writes and reads points and flags. Reading leaves the output as it was when it fails.

// Ends the reading of a document: QEL_UNREADABLE("QelCADPlane : center").
#define QEL_UNREADABLE(what) \
  throw std::runtime_error(  \
      formatErrorMessage(std::string(what) + " could not be read from JSON.", "importFromJson", __FILE__, __LINE__))

template <int Size>
HRESULT QelAddVector(ZavJexJsonObject& json, const char* key, const Eigen::Matrix<double, Size, 1>& vector) {
  return json.Add(key, std::vector<double>(vector.data(), vector.data() + Size));
}

// Takes the first numbers of an array; false when there are too few.
template <int Size>
bool QelReadVector(const ZavJexJsonParser& json, const char* key, Eigen::Matrix<double, Size, 1>& vector) {
  std::vector<double> numbers;
  if (FAILED(json.ReadDoubles(key, numbers)) || numbers.size() < Size) return false;
  vector = Eigen::Map<const Eigen::Matrix<double, Size, 1>>(numbers.data());
  return true;
}

// A flag is a number, or the text "true"; any other text is false. Nothing when it is neither.
inline std::optional<bool> QelReadFlag(const ZavJexJsonParser& json, const char* key, bool alsoCapitals = false) {
  unsigned char flag = 0;
  if (SUCCEEDED(json.ReadBoolean(key, flag))) return flag != 0;
  std::string text;
  if (FAILED(json.ReadString(key, text))) return std::nullopt;
  return text == "true" || (alsoCapitals && text == "TRUE");
}

// Groups of points in space, as an array of documents with a list of "points" each.
using QelPointLists = std::vector<std::vector<Eigen::Vector3d>>;

inline void QelAddPointLists(ZavJexJsonObject& json, const char* key, const QelPointLists& lists) {
  std::vector<ZavJexJsonObject> groups;
  for (const auto& list : lists) {
    std::vector<ZavMathPoint> points;
    for (const Eigen::Vector3d& point : list) points.emplace_back(point.x(), point.y(), point.z());
    groups.emplace_back().Add("points", points);
  }
  json.Add(key, groups);
}

inline bool QelReadPointLists(const ZavJexJsonParser& json, const char* key, QelPointLists& lists) {
  std::vector<ZavJexJsonParser> groups;
  if (FAILED(json.ReadObjects(key, groups))) return false;
  QelPointLists read;
  for (const ZavJexJsonParser& group : groups) {
    std::vector<ZavMathPoint> points;
    if (FAILED(group.ReadPoints("points", points))) return false;
    read.emplace_back();
    for (const ZavMathPoint& point : points) read.back().emplace_back(point.GetX(), point.GetY(), point.GetZ());
  }
  lists = std::move(read);
  return true;
}
