-- Measures the tones of tones.lua in the sound that passes: by how many dB each changed, over the last quarter second.
ardour { ["type"] = "dsp", name = "Tone levels", category = "Analyzer", license = "MIT", author = "Brenvik" }

function dsp_ioconfig() return { { audio_in = -1, audio_out = -1 } } end

function dsp_params()
  local function Level(name) return { ["type"] = "output", name = name, min = -200, max = 200 } end
  return { Level("100 Hz"), Level("1000 Hz"), Level("8000 Hz") }
end

local frequencies = { 100, 1000, 8000 }
local rate, position, sums = 48000, 0, {}

function dsp_init(sample_rate) rate, position, sums = sample_rate, 0, { 0, 0, 0, 0, 0, 0 } end

function dsp_run(ins, outs, count)
  local sound = ins[1]:get_table(count)
  for channel = 1, #outs do
    if ins[channel] ~= outs[channel] then ARDOUR.DSP.copy_vector(outs[channel], ins[channel], count) end
  end
  for i = 1, count do
    for tone = 1, 3 do
      local phase = 2 * math.pi * frequencies[tone] * position / rate
      sums[tone] = sums[tone] + sound[i] * math.cos(phase)
      sums[tone + 3] = sums[tone + 3] + sound[i] * math.sin(phase)
    end
    position = position + 1
    if position == rate // 4 then
      local shown = CtrlPorts:array()
      for tone = 1, 3 do
        local level = 2 * math.sqrt(sums[tone] ^ 2 + sums[tone + 3] ^ 2) / position
        shown[tone] = 20 * math.log(math.max(level, 1e-9) / 0.1, 10)
      end
      position, sums = 0, { 0, 0, 0, 0, 0, 0 }
    end
  end
end
