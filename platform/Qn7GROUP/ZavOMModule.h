#pragma once
#include <initializer_list>

// A library's entry in the object modeler. Defined once as a static object, it runs the registration functions when the
// library is loaded.
class ZavOMModule {
 public:
  using Registration = void (*)();
  ZavOMModule(std::initializer_list<Registration> registrations) {
    for (const Registration registration : registrations) registration();
  }
};
