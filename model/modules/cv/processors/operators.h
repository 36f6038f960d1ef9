/*
 * Computes an output signal from one, two or three operands, each of which is a cable's signal or
 * a fixed number. The shared render() deals with bypass and empty blocks, calls the compute() of
 * the concrete type and shows the last result. Each compute() fetches its operands through
 * operand(), which hides where they come from, and then works through the frames. The operators
 * themselves come from tables in the music library, apart from the conditional, which is written
 * out here.
 */
#pragma once
#include <cmath>

#include "model/music/cv_operators.h"
#include "model/rack/module/module_type.h"

// Arithmetic on control signals. An input without a cable is the number in its box; with one, the box shows the signal.
namespace quarlo_module {

// Kept outside the template so that the tables of the concrete types and the shared code use the
// same ids.
struct OperatorParams {
  enum Param : unsigned {
    kUnaryOperator = 505,
    kBinaryOperator = 506,
    kValueA = 507,
    kValueB = 508,
    kValueC = 510,
    kResult = 509,  // only shown
    kInA = 83,
    kInB = 85,
    kInC = 86,
    kCvOut = 254,
  };

 protected:
  // A row for a number box from -9999 to 9999 that starts at 0. The result passes 0 as its flags,
  // so it cannot be assigned.
  static constexpr auto operandRow = [](unsigned id, const char* name, unsigned flags = kPfAssignable) {
    return floatParam(id, name, flags, -9999, 9999, 0);
  };
};

// A type says in `compute` what becomes of its operands.
template <class Self>
class OperatorModule : public ModuleType<Self>, public OperatorParams {
 public:
  void render(RenderContext* context) override {
    MediaBuffer* out = this->bufferOf(context, kCvOut);
    if (this->bypassed()) return out->zeroBufferData();
    // Without frames there is no last value: controlFrames - 1 would wrap round to a huge index
    // here and in operand().
    if (!context->controlFrames) return;
    // The cast finds compute() at compile time, so a type without a fitting one does not build.
    static_cast<Self*>(this)->compute(context, out->cv());
    this->show(kResult, out->cv()[context->controlFrames - 1]);
  }

 protected:
  // Gives a pointer and a step. With a cable the step is 1 and walks through the buffer; without
  // one it is 0, so each frame reads the same number.
  template <unsigned kIn, unsigned kValue>
  music::Operand operand(RenderContext* context) {
    // Each input has a slot of its own. With a shared one, fetching B would overwrite the number
    // that A's operand still points to.
    if (!this->isConnected(kIn))
      return {&(constants_[kIn == kInA ? 0 : kIn == kInB ? 1 : 2] = this->floatValue(kValue)), 0};
    const float* values = this->cvOf(context, kIn);
    // A NaN or an infinity is kept out of the box, but the operator still receives it.
    if (const float last = values[context->controlFrames - 1]; std::isfinite(last)) this->show(kValue, last);
    return {values, 1};
  }

 private:
  // Members and not locals, because the operands point into them after operand() has returned.
  float constants_[3] = {};
};

class UnaryOp final : public OperatorModule<UnaryOp> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("unop"), "UnaryOp", "UnaryOp"}, "Unary Operator", "Qz05_UnaryOp"};
  static constexpr auto kParams =
      extend(StandardModule::kParams, {intParam(kUnaryOperator, "Unary Operator", kPfAssignable, 0, 100, 0),
                                       operandRow(kValueA, "Input"), operandRow(kResult, "Output", 0),
                                       portParam(kInA, "CV Input A", 0), portParam(kCvOut, "Ctl Dest Port", 0)});
  static constexpr PortDecl kPorts[] = {{"CV Input", kCvPort, kInputPort, 0, kInA},
                                        {"CV Output", kCvPort, kOutputPort, 0, kCvOut}};

  // run() takes two operands for both tables, so the single input is passed twice.
  void compute(RenderContext* context, float* out) {
    const music::Operand in = operand<kInA, kValueA>(context);
    music::operatorFor(music::unaryOperators(), intValue(kUnaryOperator)).run(in, in, out, context->controlFrames);
  }
};

class BinaryOp final : public OperatorModule<BinaryOp> {
 public:
  static constexpr ModuleDecl kClass{{typeCode("biop"), "BinaryOp", "BinaryOp"}, "Binary Operator", "Qz05_BinaryOp"};
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {intParam(kBinaryOperator, "Binary Operator", kPfAssignable, 0, 22, 0), operandRow(kValueA, "Input A"),
              operandRow(kValueB, "Input B"), operandRow(kResult, "Output", 0), portParam(kInA, "CV Input A", 0),
              portParam(kInB, "CV Input B", 1), portParam(kCvOut, "Ctl Dest Port", 0)});
  static constexpr PortDecl kPorts[] = {{"CV Input A", kCvPort, kInputPort, 0, kInA},
                                        {"CV Input B", kCvPort, kInputPort, 1, kInB},
                                        {"CV Output", kCvPort, kOutputPort, 0, kCvOut}};

  // Either input may be a number while the other is a signal: with 2 in box B and a cable at A,
  // each frame of A meets the same 2.
  void compute(RenderContext* context, float* out) {
    const music::Operand a = operand<kInA, kValueA>(context), b = operand<kInB, kValueB>(context);
    music::operatorFor(music::binaryOperators(), intValue(kBinaryOperator)).run(a, b, out, context->controlFrames);
  }
};

// Has no operator parameter; the three operands are the condition and the two values to choose
// from.
class TernaryCond final : public OperatorModule<TernaryCond> {
 public:
  static constexpr ModuleDecl kClass{
      {typeCode("terc"), "TernaryCond", "TernaryCond"}, "Ternary Conditional", "Qz05_TernaryCond"};
  static constexpr auto kParams =
      extend(StandardModule::kParams,
             {operandRow(kValueA, "Condition CV"), operandRow(kValueB, "IfTrue CV"), operandRow(kValueC, "IfFalse CV"),
              operandRow(kResult, "Output", 0), portParam(kInA, "CV Input A", 0), portParam(kInB, "CV Input B", 1),
              portParam(kInC, "CV Input C", 2), portParam(kCvOut, "Ctl Dest Port", 0)});
  static constexpr PortDecl kPorts[] = {{"Condition CV", kCvPort, kInputPort, 0, kInA},
                                        {"If-True CV", kCvPort, kInputPort, 1, kInB},
                                        {"If-False CV", kCvPort, kInputPort, 2, kInC},
                                        {"CV Output", kCvPort, kOutputPort, 0, kCvOut}};

  void compute(RenderContext* context, float* out) {
    const music::Operand condition = operand<kInA, kValueA>(context), ifTrue = operand<kInB, kValueB>(context),
                         ifFalse = operand<kInC, kValueC>(context);
    // Decided anew for each frame. Any distance from 0 counts as true, so -0.5 takes the first
    // value; 0 takes the second, and so does a NaN, since its comparison fails.
    for (unsigned i = 0; i < context->controlFrames; ++i) out[i] = std::abs(condition[i]) > 0 ? ifTrue[i] : ifFalse[i];
  }
};

}  // namespace quarlo_module
