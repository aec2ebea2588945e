/*
 * Counts each finding, with or without an output to write it to, and walks the patches of the
 * checked limits, both end indices included, with V running fastest.
 */
#pragma once

#include "VekOzmOutput.h"
#include "VekOzmnull.h"
#include "pelmora/analysis/VekCheckSurface.h"

// The two steps that all checks of a surface share.

template <class... Texts>
void VekCheckSurface::Report(const Texts&... texts) {
  ++count_;
  vekozmerror();
  if (out_) (*out_ << ... << texts);
}

template <class Visit>
void VekCheckSurface::VisitPatches(const Visit& visit) const {
  double u0, v0, u1, v1;
  int i0, j0, i1, j1;
  limits_.GetLocalExtremities(u0, v0, u1, v1, i0, j0, i1, j1);
  for (int i = i0; i <= i1; ++i)
    for (int j = j0; j <= j1; ++j) visit(i, j);
}
