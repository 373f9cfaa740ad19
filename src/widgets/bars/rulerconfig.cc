// The settings of rulers as records, and the functions that let a bar show its variable on another
// axis.
#include <cmath>

#include "kernel/system/error.hh"
#include "zolpa/widgets/bars.h"

const RULERCONFIG DEFAULT_INT_RULERCONFIG = {-1, 200, 1e37, -1e37, 1, 0, 0};
const RULERCONFIG DEFAULT_FLOAT_RULERCONFIG = {-1, 2, 1e37, -1e37, 0.2, 0, 0};
const RULERCONFIG DEFAULT_DOUBLE_RULERCONFIG = {-1, 2, 1e37, -1e37, 0.2, 0, 0};

RULERCONFIG *g_rulerconfig_new()
{
    return g_rulerconfig_hardcopy(&DEFAULT_DOUBLE_RULERCONFIG);
}

void g_rulerconfig_free(RULERCONFIG *config)
{
    if (config) g_mem_free(config, sizeof *config);
}

RULERCONFIG *g_rulerconfig_hardcopy(const RULERCONFIG *config)
{
    if (!config) return nullptr;
    return g_rulerconfig_softcopy(config,
                                  static_cast<RULERCONFIG *>(g_mem_alloc(sizeof(RULERCONFIG))));
}

RULERCONFIG *g_rulerconfig_softcopy(const RULERCONFIG *config, RULERCONFIG *target)
{
    if (!config || !target) return nullptr;
    *target = *config;
    return target;
}

RULERCONFIG *g_rulerconfig_set_default(RULERCONFIG *config, int declaration_format)
{
    switch (declaration_format) {
    case dfInt:
        return g_rulerconfig_softcopy(&DEFAULT_INT_RULERCONFIG, config);
    case dfFloat:
        return g_rulerconfig_softcopy(&DEFAULT_FLOAT_RULERCONFIG, config);
    case dfDouble:
        return g_rulerconfig_softcopy(&DEFAULT_DOUBLE_RULERCONFIG, config);
    }
    zl::error("RULERCONFIG set-default: declaration format not supported by rulers");
    return nullptr;
}

// ---- axes

double g_eval_ident_fn(double value)
{
    return value;
}

double g_eval_angle_fn(double degrees)
{
    return std::fmod(std::fmod(degrees + 180, 360) + 360, 360) - 180;
}

double g_eval_exp_fn(double value)
{
    return std::exp(value);
}

double g_eval_log_fn(double value)
{
    return value > 0 ? std::log(value) : 0;
}

double g_eval_exp10_fn(double value)
{
    return std::exp(value * 2.302585092994046);
}

double g_eval_log10_fn(double value)
{
    return value > 0 ? std::log10(value) : 0;
}
