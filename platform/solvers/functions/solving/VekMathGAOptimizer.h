#pragma once

#include "VekMathSmallArray.h"
#include "VekOzmVirtual.h"

class VekMathIntervalND;

// Looks for the best point of a box where a fitness has many local optima and no derivative: a population that evolves,
// always the same way for the same object, then a local descent from its best member. The fitness is minimised.
class PELMORA_EXPORT VekMathGAOptimizer : public VekOzmVirtual {
 public:
  explicit VekMathGAOptimizer(int flag = 0);
  virtual double EvalFitness(int n, int* code);  // for codes instead of numbers; by default the codes as numbers
  virtual double EvalFitness(int n, double* x) = 0;

  void SetParameters(int n, const VekMathIntervalND& box);
  void SetFitnessReference(double fitness);  // good enough: the search may end there
  void SetProcess(int) {}                    // accepted; changes nothing
  void SetCross(double rate);
  void SetMutation(double rate);
  void SetMaxGenerations(int n);
  void SetPopulation(int n);
  void SetRefresh(int n);          // generations after which the worst members are drawn anew; 0: never
  void SetMaxEqualFitness(int n);  // generations without progress after which the search ends

  int Run();                           // 0; 4 without parameters or a sound box, 9 when no point has a finite fitness
  double GetOptimum(double* x) const;  // the best point and its fitness

 private:
  VekMathSmallArray<double, 16> bounds_, best_;
  double bestFitness_, reference_;
  double cross_ = 0.9, mutation_ = 0.7;
  int maxGenerations_ = 150, population_ = 24, refresh_ = 0, maxEqual_ = 15;
};
