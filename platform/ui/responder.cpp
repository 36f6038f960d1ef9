/*
 * Gives every input handler a default that hands the event to the next responder, so it climbs
 * until an override keeps it. Where the chain ends, the event is dropped silently.
 */
#include "platform/ui/responder.h"

namespace ui {
namespace {
// The call is virtual despite the member pointer: the next responder's override runs, or this
// default again, one step further up.
void pass(Responder& from, void (Responder::*handler)(const Event&), const Event& event) {
  if (Responder* next = from.nextResponder()) (next->*handler)(event);
}
}  // namespace

void Responder::mouseDown(const Event& e) { pass(*this, &Responder::mouseDown, e); }
void Responder::mouseDragged(const Event& e) { pass(*this, &Responder::mouseDragged, e); }
void Responder::mouseUp(const Event& e) { pass(*this, &Responder::mouseUp, e); }
void Responder::rightMouseDown(const Event& e) { pass(*this, &Responder::rightMouseDown, e); }
void Responder::rightMouseDragged(const Event& e) { pass(*this, &Responder::rightMouseDragged, e); }
void Responder::rightMouseUp(const Event& e) { pass(*this, &Responder::rightMouseUp, e); }
void Responder::scrollWheel(const Event& e) { pass(*this, &Responder::scrollWheel, e); }
void Responder::keyDown(const Event& e) { pass(*this, &Responder::keyDown, e); }
void Responder::keyUp(const Event& e) { pass(*this, &Responder::keyUp, e); }
void Responder::flagsChanged(const Event& e) { pass(*this, &Responder::flagsChanged, e); }

void Responder::setNextResponder(const Ref<Responder>& next) { next_ = next; }
// The lock ends with this statement, so the result owns nothing and lasts only while others hold
// the responder.
Responder* Responder::nextResponder() const { return next_.lock().get(); }

}  // namespace ui
