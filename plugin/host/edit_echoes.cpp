#include "plugin/host/edit_echoes.h"

#include "platform/clock.h"

void ZEditEchoes::Expect(int identifier, double value) {
  const uint32_t now = GetMilliseconds();
  const bool allExpired = now - lastTime > LifetimeMilliseconds;
  for (auto& place : echoes)
    if (allExpired || static_cast<uint16_t>(now - place.load().time) > LifetimeMilliseconds) place = Echo{};
  echoes[count % echoes.size()] =
      Echo{static_cast<int16_t>(identifier), static_cast<uint16_t>(now), static_cast<float>(value)};
  lastTime = now;
  count++;
}

bool ZEditEchoes::Take(int identifier, double value) {
  const uint32_t end = count;
  if (end == 0 || identifier < 0 || GetMilliseconds() - lastTime > LifetimeMilliseconds) return false;
  // Oldest first: hosts may skip values, so whatever was sent before the match will not come any more.
  for (uint32_t i = 0; i < echoes.size(); i++) {
    auto& place = echoes[(end + i) % echoes.size()];
    const Echo echo = place;
    if (echo.identifier != identifier) continue;
    place = Echo{};
    if (echo.value == static_cast<float>(value)) return true;
  }
  return false;
}
