/*
 * Sorts failures of the kernel by their type and passes those that speak of a wrong call to a
 * single listener, as type name and message. Without a listener they are dropped. The listener is
 * shared by all threads and has no lock.
 */
#include "GuardedKernel.h"

#include <Standard_NoSuchObject.hxx>
#include <Standard_NullObject.hxx>
#include <Standard_OutOfRange.hxx>
#include <Standard_ProgramError.hxx>
#include <Standard_TypeMismatch.hxx>
#include <utility>

inline namespace kernel {

static std::function<void(const std::string&)> Listener;

void HearOfFaults(std::function<void(const std::string&)> listener) {
  Listener = std::move(listener);
}

static bool IsFaultOfCaller(const Standard_Failure& failure) {
  // Derived types count as well, as Standard_NotImplemented does for Standard_ProgramError.
  for (const Handle(Standard_Type) & kind :
       {STANDARD_TYPE(Standard_NullObject), STANDARD_TYPE(Standard_OutOfRange), STANDARD_TYPE(Standard_NoSuchObject),
        STANDARD_TYPE(Standard_TypeMismatch), STANDARD_TYPE(Standard_ProgramError)})
    if (failure.IsKind(kind)) return true;
  return false;
}

void Heed(const Standard_Failure& failure) {
  if (Listener && IsFaultOfCaller(failure))
    Listener(std::string(failure.DynamicType()->Name()) + ": " + failure.GetMessageString());
}

}  // namespace kernel
