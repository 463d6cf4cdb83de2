-- The sound of the test's session: three tones of -20 dB each.
ardour { ["type"] = "dsp", name = "Three tones", category = "Generator", license = "MIT", author = "Brenvik" }

function dsp_ioconfig() return { { audio_in = -1, audio_out = -1 } } end

local rate, position = 48000, 0

function dsp_init(sample_rate) rate, position = sample_rate, 0 end

function dsp_run(ins, outs, count)
  local sound = {}
  for i = 1, count do
    local phase = 2 * math.pi * ((position + i) % rate) / rate
    sound[i] = 0.1 * (math.sin(100 * phase) + math.sin(1000 * phase) + math.sin(8000 * phase))
  end
  position = position + count
  for channel = 1, #outs do outs[channel]:set_table(sound, count) end
end
