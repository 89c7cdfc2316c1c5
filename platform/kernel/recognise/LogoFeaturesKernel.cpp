/*
 * Finds groups of shallow raised or sunk shapes on one face that look like lettering. Forms that
 * are flat enough extrusions become characters, neighbours are joined pair by pair, and each group
 * that is large and varied enough becomes a logo. Its entries are indices into the list passed in,
 * so they hold only as long as that order does.
 */
#include "LogoFeaturesKernel.h"

#include <algorithm>

#include "GroupsKernel.h"
#include "SweptFeaturesKernel.h"

namespace {

constexpr int FewestCharacters = 3;
constexpr double GreatestHeight = 0.2;  // of a character, as a share of its size
constexpr size_t WallsOfBox = 4;        // discs and oblong shapes have no more

struct Character {
  int form;
  TopoDS_Face base;
  bool adds;
  double height, size, area;  // of its walls
  Bnd_Box box;
  bool isPlain;
};

std::vector<Character> CharactersOf(const std::vector<FormFeature>& forms) {
  std::vector<Character> characters;
  for (int i = 0; i < int(forms.size()); i++) {
    if (forms[i].bases.size() != 1 || !forms[i].exits.empty()) continue;
    const std::optional<Extrusion> shape = ExtrusionOf(forms[i]);
    if (!shape || shape->depth < LengthTolerance) continue;
    Character character{i, forms[i].bases[0], shape->adds, shape->depth, 0, 0, {}, shape->walls.size() <= WallsOfBox};
    for (const TopoDS_Face& face : forms[i].faces) character.box.Add(BoxOf(face));
    for (const TopoDS_Face& wall : shape->walls) character.area += MeasureArea(wall).amount;
    character.size = std::sqrt(character.box.SquareExtent());
    // The size is the diagonal of the whole box, height included: at a diagonal of 10 a character
    // may be up to 2 high.
    if (character.height <= GreatestHeight * character.size) characters.push_back(character);
  }
  return characters;
}

// Joined pairs chain up, so the ends of a long line of text may lie much further apart than this
// allows.
bool AreInOneLogo(const Character& a, const Character& b) {
  return a.base.IsSame(b.base) && a.adds == b.adds && std::abs(a.height - b.height) < LengthTolerance &&
         a.box.Distance(b.box) < std::max(a.size, b.size);
}

}  // namespace

std::vector<Logo> RecogniseLogos(const std::vector<FormFeature>& forms) {
  const std::vector<Character> characters = CharactersOf(forms);
  Groups groups(characters.size());
  for (size_t i = 0; i < characters.size(); i++)
    for (size_t k = 0; k < i; k++)
      if (AreInOneLogo(characters[i], characters[k])) groups.Join(int(i), int(k));
  std::vector<Logo> logos;
  for (const std::vector<int>& members : groups.Members()) {
    const Character& first = characters[members[0]];
    // Equal wall areas, to a thousandth of the first, mean one shape repeated, such as a row of
    // studs, and no text.
    const bool areAlike = std::all_of(members.begin(), members.end(), [&](int i) {
      return std::abs(characters[i].area - first.area) < 1e-3 * first.area;
    });
    const bool arePlain = std::all_of(members.begin(), members.end(), [&](int i) { return characters[i].isPlain; });
    if (int(members.size()) < FewestCharacters || areAlike || arePlain) continue;
    Logo logo{{}, first.height, 0};
    Bnd_Box box;
    for (int i : members) logo.forms.push_back(characters[i].form), box.Add(characters[i].box);
    // Takes the height out of the diagonal: a box of 30 x 40 x 1 gives 2501 - 1, so a size of 50.
    // The max keeps rounding from putting a negative number under the root.
    logo.size = std::sqrt(std::max(0., box.SquareExtent() - first.height * first.height));
    logos.push_back(std::move(logo));
  }
  return logos;
}
