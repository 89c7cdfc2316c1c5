/*
 * Remembers the specification and the result for each body, so that asking again gives the same
 * ones.
 */
#include "ZavPstFeatSpec.h"

#include <algorithm>

ZavPstFeatSpec::OnBody& ZavPstFeatSpec::On(ZavPersistentBody* body) {
  if (!body) ThrowInvalidInput();
  const auto known = std::find_if(_Bodies.begin(), _Bodies.end(), [&](const OnBody& on) { return on.body == body; });
  // The specification is made before the entry is added: if that throws, nothing is remembered and
  // the next call tries again.
  return known != _Bodies.end() ? *known : _Bodies.emplace_back(OnBody{body, MakeSpec(body)});
}

ZavHoxFeatSpec* ZavPstFeatSpec::GetSpec(ZavPersistentBody* body) {
  return On(body).spec.get();
}

ZavPersistentBody* ZavPstFeatSpec::GetResult(ZavPersistentBody* body) {
  OnBody& on = On(body);
  if (!on.result) on.result = ApplySpec(*on.spec, body);
  if (!on.result) ThrowBadTopology();
  return on.result;
}
