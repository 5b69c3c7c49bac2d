// SQL on a row of the time usages: its class, as far as it matters whether machines are open. What is never
// scheduled lies outside the shifts unless somebody has said more.
#pragma once

constexpr auto timeUsageClass = "CASE WHEN TUClass=0 AND TUType=4 THEN 16 ELSE TUClass END";
