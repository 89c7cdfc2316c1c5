/*
 * Reads conditions for drafts from an environment variable and sets them on a draft filter. The
 * text is cut at the opening brackets, each piece is split into key and value, and a known key
 * with the right count of numbers calls one setter. The result tells whether any condition was
 * taken.
 */
#include "ZavDefeatureDraftVariable.h"

#include <algorithm>
#include <cstdlib>
#include <sstream>
#include <vector>

#include "ZavPJexDefeatureSelectionFilter.h"
#include "ZavToken.h"
#include "ZavfynProjectPilot.h"

// As far as there are numbers.
static std::vector<double> NumbersOf(const std::string& text) {
  std::vector<double> numbers;
  std::istringstream parts(text);
  for (std::string part; std::getline(parts, part, ',');) {
    char* end = nullptr;
    const double number = std::strtod(part.c_str(), &end);
    // A part that does not start with a number ends the list: "3,x,5" gives just 3.
    if (end == part.c_str()) break;
    numbers.push_back(number);
  }
  return numbers;
}

static bool Apply(const std::string& key, const std::string& value, ZavPJexDefeatureDraftSelectionFilter& filter) {
  const std::vector<double> numbers = NumbersOf(value);
  if (key == "Angle" && numbers.size() == 2) return filter.SetAngleInterval(numbers[0], numbers[1]), true;
  if (key == "PullDir" && numbers.size() == 4)
    return filter.SetPullingDirection({numbers[0], numbers[1], numbers[2]}, numbers[3]), true;
  if (key == "ThinWalls" && (value == "Auto" || numbers.size() == 1))
    return filter.SetThinWallDraftsFiltering(value == "Auto" ? nullptr : &numbers[0]), true;
  return false;
}

bool ZavApplyDraftVariable(ZavPJexDefeatureDraftSelectionFilter& filter) {
  const char* value = ZavGetEnv("ZavDefeature_AddDraftFilter");
  const std::string text = value ? value : "";
  ZavToken conditions(text.substr(std::min(text.find('['), text.size())));  // before the first bracket stands nothing
  bool any = false;
  for (std::string condition = conditions.GetNextToken("["); !condition.empty();
       condition = conditions.GetNextToken("[")) {
    const std::size_t end = condition.find(']'), colon = condition.find(':');
    // "[Angle:1,5]" arrives as "Angle:1,5]" with the colon at 5, the bracket at 9 and size 10,
    // which gives the key "Angle" and the value "1,5". Without a closing bracket, end + 1 wraps to
    // 0 and cannot equal the size, so the condition is skipped.
    if (end + 1 == condition.size() && colon < end)
      any |= Apply(condition.substr(0, colon), condition.substr(colon + 1, end - colon - 1), filter);
  }
  return any;
}
