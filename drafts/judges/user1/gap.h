/*
 * Measures how far two surfaces are from each other, as a single least distance or as a range of
 * signed offsets along the contacts a scene expects. Model, Want, Frame and the point types must
 * be declared before this header is included.
 */
#pragma once
#include <pelmora/distance/VekDistanceSurSur.h>
#include <pelmora/factories/DistanceFactories.h>
// Failures come back as negative numbers, which no distance can be: -1 when no solution is found,
// -2 when anything is thrown.
static double Gap(Model& m, VekSurface* a, VekSurface* b) { try { const std::unique_ptr<VekDistanceSurSur> o(VekCreateDistance(m.m, m.rules, a, b, VekAbsoluteMinDist, VekSkillRunNow)); return o->NextPoint() ? o->GetDistance() : -1; } catch (...) { return -2; } }
// How far the free surface b lies from a along the wanted contact: least and greatest signed distance along a's normal
#include <pelmora/distance/VekDistanceMinPtSur.h>
// Surface a has to come first (k = 0), because its normal at the foot point also measures b.
// Subtracting the two offsets cancels any error of the sample point: -0.002 on a and 0.001 on b
// give 0.003.
static void Clearance(Model& m, VekSurface* a, VekSurface* b, const Want& w, const Frame& f) { double lo = 1e9, hi = -1e9; for (auto& t : w.touch) for (size_t i = 0; i < t.size(); ++i) { const P c = f.at(t[i]); double s[2]; V n; for (int k = 0; k < 2; ++k) { VekSurface* q = k ? b : a; const std::unique_ptr<VekDistanceMinPtSur> d(VekCreateDistanceMin(m.m, m.rules, c, q, 1, VekSkillRunNow)); const VekSurParam u = d->GetSurParam(); if (!k) q->EvalNormal(u, n); s[k] = (q->EvalPoint(u) - c) * n; } lo = std::min(lo, s[1] - s[0]); hi = std::max(hi, s[1] - s[0]); } printf("  along the contact the second lies %.6f to %.6f over the first, along its normal\n", lo, hi); fflush(stdout); }
