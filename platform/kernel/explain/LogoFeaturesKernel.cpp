#include "LogoFeaturesKernel.h"

#include "GroupsKernel.h"
#include "KernelBasics.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SweptFeaturesKernel.h"

inline namespace kernel {

namespace {

constexpr int FewestCharacters = 2;
constexpr double GreatestHeight = 0.2;  // of a character, as a share of its size

struct Character {
  std::vector<int> forms;  // its own, then those that its inner borders hold, as in an O
  TopoDS_Face base;
  bool adds;
  double height, size;
  std::vector<double> areas;  // of its faces, the smallest first
  Bnd_Box box;
  bool isPlain;

  bool IsLow() const { return height <= GreatestHeight * size; }
};

// Whether it stands to one side of each of its edges, as boxes, discs and whatever is round at its corners do.
bool IsConvex(const std::vector<TopoDS_Edge>& contour, const gp_Dir& across) {
  std::vector<gp_Pnt> points;
  std::vector<gp_Dir> inwards;  // one way round or the other
  for (const TopoDS_Edge& edge : contour)
    for (const double fraction : {0.01, 0.25, 0.5, 0.75, 0.99}) {
      const double at = ParameterAt(edge, fraction);
      points.push_back(BRepAdaptor_Curve(edge).Value(at));
      inwards.push_back(across.Crossed(TangentAt(edge, at)));
    }
  for (size_t i = 0; i < points.size(); i++) {
    double least = 0, most = 0;
    for (const gp_Pnt& point : points) {
      const double side = gp_Vec(points[i], point) * gp_Vec(inwards[i]);
      least = std::min(least, side), most = std::max(most, side);
    }
    if (least < -LengthTolerance && most > LengthTolerance) return false;
  }
  return true;
}

// A bent pin is wide instead: most of its faces run along what it sticks out of.
bool StandsOnBase(const FormFeature& form, const Extrusion& shape) {
  const gp_Dir across = OutwardNormal(form.bases[0], MiddlePoint(form.contour[0]));
  return std::abs(across.Dot(shape.direction)) > 0.5;
}

// Of one with upright sides or such that lean inwards, as they do for moulds, which ends everywhere as high above its
// base.
std::optional<Extrusion> EvenFormOf(const FormFeature& form) {
  constexpr double Steep = 0.5;  // around a rod, sides that are parallel lean against what they stand on
  const TopoDS_Face& base = form.bases[0];
  Extrusion shape;
  shape.adds = form.kind == FormKind::Boss || form.kind == FormKind::Pad;
  const int side = shape.adds ? 1 : -1;
  shape.direction = side * gp_Vec(OutwardNormal(base, MiddlePoint(form.contour[0])));
  const auto heightOf = [&](const gp_Pnt& place) {
    const SurfaceFoot foot = ProjectOnSurface(base, place);
    return side * gp_Vec(foot.point, place).Dot(OutwardNormal(base, foot.parameter));
  };
  for (const TopoDS_Face& face : form.faces)
    for (const TopoDS_Edge& edge : EachEdge(face)) shape.depth = std::max(shape.depth, heightOf(MiddlePoint(edge)));
  for (const TopoDS_Face& face : form.faces) {
    const gp_Pnt inside = InnerPoint(face);
    const double rise = OutwardNormal(face, inside).Dot(OutwardNormal(base, inside));
    if (std::abs(rise) < Steep)
      shape.walls.push_back(face);
    else if (rise < 0)
      return {};  // it hangs over
    else if (rise > 1 - SameDirection && std::abs(shape.depth - heightOf(inside)) < LengthTolerance)
      shape.ends.push_back(face);
  }
  return shape.walls.empty() || shape.ends.empty() ? std::nullopt : std::optional(shape);
}

std::optional<Extrusion> ShapeOf(const FormFeature& form) {
  if (const auto even = EvenFormOf(form)) return even;
  const std::optional<Extrusion> shape = ExtrusionOf(form);
  return shape && StandsOnBase(form, *shape) ? shape : std::nullopt;
}

// What stands in a form, one in the other, as long as each takes back the height of the one around it. Nothing when
// something else does: then the form holds it.
std::optional<std::vector<int>> FormsWithin(const std::vector<FormFeature>& forms, int around, const Extrusion& shape) {
  std::vector<int> all{around};
  for (int i = 0; i < int(forms.size()); i++) {
    if (forms[i].on != around) continue;
    const std::optional<Extrusion> inner = ShapeOf(forms[i]);
    const bool isLevel = inner && inner->adds != shape.adds && inner->exits.empty() &&
                         std::abs(inner->depth - shape.depth) < LengthTolerance;
    const auto within = isLevel ? FormsWithin(forms, i, *inner) : std::nullopt;
    if (!within) return {};
    all.insert(all.end(), within->begin(), within->end());
  }
  return all;
}

std::vector<Character> CharactersOf(const std::vector<FormFeature>& forms) {
  std::vector<Character> characters;
  std::vector<bool> isInner(forms.size(), false);
  for (int i = 0; i < int(forms.size()); i++) {
    const auto isOther = [&](const TopoDS_Face& base) { return !OnSameSurface(base, forms[i].bases[0]); };
    if (std::ranges::any_of(forms[i].bases, isOther) || !forms[i].exits.empty()) continue;
    const std::optional<Extrusion> shape = ShapeOf(forms[i]);
    if (!shape || shape->depth < LengthTolerance) continue;
    const auto all = FormsWithin(forms, i, *shape);
    if (!all) continue;
    for (size_t k = 1; k < all->size(); k++) isInner[(*all)[k]] = true;
    Character character{*all, forms[i].bases[0], shape->adds, shape->depth, 0, {}, {}, false};
    for (const TopoDS_Face& face : forms[i].faces) character.box.Add(BoxOf(face));
    for (const int form : *all)
      for (const TopoDS_Face& face : forms[form].faces) character.areas.push_back(MeasureArea(face).amount);
    std::ranges::sort(character.areas);
    character.size = std::sqrt(character.box.SquareExtent());
    character.isPlain = IsConvex(forms[i].contour, shape->direction);
    characters.push_back(character);
  }
  std::erase_if(characters, [&](const Character& each) { return isInner[each.forms[0]]; });
  return characters;
}

bool AreInOneLogo(const Character& a, const Character& b) {
  return OnSameSurface(a.base, b.base) && a.adds == b.adds && std::abs(a.height - b.height) < LengthTolerance &&
         a.box.Distance(b.box) < std::max(a.size, b.size);
}

// An L and a T may have one size, one area and one border in length.
bool AreAlike(const Character& a, const Character& b) {
  return std::equal(a.areas.begin(), a.areas.end(), b.areas.begin(), b.areas.end(),
                    [](double one, double other) { return std::abs(one - other) < 1e-3 * one; });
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
    const auto count = [&](const auto& holds) {
      return std::ranges::count_if(members, [&](int i) { return holds(characters[i]); });
    };
    const bool areAlike = count([&](const Character& each) { return AreAlike(each, first); }) == long(members.size());
    const bool arePlain = count([](const Character& each) { return each.isPlain; }) == long(members.size());
    // Dots are as high as they are wide.
    if (count([](const Character& each) { return each.IsLow(); }) < FewestCharacters || areAlike || arePlain) continue;
    Logo logo{{}, first.height, 0};
    Bnd_Box box;
    for (int i : members) {
      logo.forms.insert(logo.forms.end(), characters[i].forms.begin(), characters[i].forms.end());
      box.Add(characters[i].box);
    }
    logo.size = std::sqrt(std::max(0., box.SquareExtent() - first.height * first.height));
    logos.push_back(std::move(logo));
  }
  return logos;
}

}  // namespace kernel
