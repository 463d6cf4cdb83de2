-- ardour.lua make VST2|VST3 FOLDER: makes a song with the plug-in on its master bus, with settings and
-- automation; saves and plays it.
-- ardour.lua open VST2|VST3 FOLDER: opens the saved song, checks the settings, and plays it again.
-- ardour.lua make-for-editor VST2|VST3 FOLDER: makes a song that shows the plug-in's editor when Ardour opens it.
-- ardour.lua measure VST2|VST3 FOLDER: opens that song, and prints the levels of its tones.
-- ardour.lua arm VST2|VST3 FOLDER Touch|Latch: lets that song record the gain of band 4, from 0 dB on.
-- ardour.lua recorded VST2|VST3 FOLDER: opens that song, and prints the values recorded for the gain of band 4.

local action, kind, folder, mode = arg[1], arg[2], arg[3], arg[4]
local Second = 48000

assert(AudioEngine:set_backend("None (Dummy)", "", ""))
assert(AudioEngine:start() == 0)

-- What the host sets once, and what it moves while the song plays.
local settings = {
  ["Output gain"] = 0.375,                                             -- -6 dB
  ["Band 4 frequency"] = math.log(50) / math.log(1000),  -- 1 kHz
}
local moving = "Band 4 gain"

-- What the two interfaces call them.
local names = {
  ["Output gain"] = { VST2 = "Output gain", VST3 = "Output gain" },
  ["Band 4 frequency"] = { VST2 = "EQ 4 - Frequency", VST3 = "Equalizer band 4 - Frequency 4" },
  ["Band 4 gain"] = { VST2 = "EQ 4 - Gain", VST3 = "Equalizer band 4 - Gain 4" },
}

-- The plug-in's parameters by name, as the host lists them.
local function Parameters(processor)
  local plugin, found, control = processor:to_insert():plugin(0), {}, 0
  for i = 0, plugin:parameter_count() - 1 do
    if plugin:parameter_is_control(i) then
      local name = plugin:parameter_label(i)
      found[name] = found[name] or { index = i, control = control }
      control = control + 1
    end
  end
  return found
end

-- Three tones, the plug-in and a meter on the master bus.
local function NewSong()
  local session = assert(create_session(folder, "song", Second))
  local bus = session:master_out()
  local kinds = { VST2 = ARDOUR.PluginType.LXVST, VST3 = ARDOUR.PluginType.VST3 }
  local plugin = ARDOUR.LuaAPI.new_plugin(session, "Brenvik", kinds[kind], "")
  assert(not plugin:isnil(), "Ardour doesn't offer the plug-in")
  assert(bus:add_processor_by_index(ARDOUR.LuaAPI.new_luaproc(session, "Three tones"), 0, nil, true) == 0)
  assert(bus:add_processor_by_index(plugin, 1, nil, true) == 0)
  assert(bus:add_processor_by_index(ARDOUR.LuaAPI.new_luaproc(session, "Tone levels"), 2, nil, true) == 0)
  return session, bus, plugin
end

local function AutomationOf(plugin, name)
  local _, list = ARDOUR.LuaAPI.plugin_automation(plugin, Parameters(plugin)[names[name][kind]].control)
  return list
end

local function SetAutomationState(plugin, name, state)
  local index = Parameters(plugin)[names[name][kind]].index
  local automated = Evoral.Parameter(ARDOUR.AutomationType.PluginAutomation, 0, index)
  plugin:to_automatable():automation_control(automated, false):set_automation_state(state)
end

-- A point is a time in seconds and a normalized value.
local function Automate(plugin, name, points)
  local list = AutomationOf(plugin, name)
  for _, point in ipairs(points) do list:add(Temporal.timepos_t(math.floor(point[1] * Second)), point[2], false, true) end
  SetAutomationState(plugin, name, ARDOUR.AutoState.Play)
end

local function Make()
  local session, _, plugin = NewSong()
  -- 0 dB for ten seconds, then 12 dB.
  Automate(plugin, moving, { { 0, 0.5 }, { 9, 0.5 }, { 10, 0.75 }, { 20, 0.75 } })
  local parameters = Parameters(plugin)
  for name, value in pairs(settings) do
    assert(ARDOUR.LuaAPI.set_processor_param(plugin, parameters[names[name][kind]].control, value), name)
  end
  -- At once: the plug-in may not have had a block since.
  session:save_state("", false, false, false, false, false)
  return session
end

-- The output gain falls to -6 dB as soon as the transport rolls, which the editor then shows.
local function MakeForEditor()
  local session, bus, plugin = NewSong()
  Automate(plugin, "Output gain", { { 0, 0.5 }, { 0.1, 0.5 }, { 0.2, 0.375 }, { 1000, 0.375 } })
  session:save_state("", false, false, false, false, false)
  print("window P-" .. bus:to_stateful():id():to_s() .. "-" .. plugin:to_stateful():id():to_s())
  return session
end

local function Open()
  local session = assert(load_session(folder, "song"))
  local plugin = session:master_out():nth_plugin(1)
  local parameters = Parameters(plugin)
  for name, value in pairs(settings) do
    local kept = ARDOUR.LuaAPI.get_processor_param(plugin, parameters[names[name][kind]].control)
    assert(math.abs(kept - value) < 1e-5, name .. " came back as " .. kept)
  end
  return session
end

-- Plays from `start` and gives the levels of the tones, in dB, once the sound is steady.
local function Play(session, start)
  session:request_locate(start * Second, false, ARDOUR.LocateTransportDisposition.MustRoll,
                         ARDOUR.TransportRequestSource.TRS_UI)
  repeat
    ARDOUR.LuaAPI.usleep(20000)
    local at = session:transport_sample() / Second - start
  until at > 1.5 and at < 8
  local meter, levels = session:master_out():nth_plugin(2), {}
  for tone = 1, 3 do levels[tone] = ARDOUR.LuaAPI.get_processor_param(meter, tone - 1) end
  return levels
end

local function Check(session)
  for start, gain in pairs({ [0] = 0, [10] = 12 }) do
    local levels = Play(session, start)
    print(string.format("%s %s, %2d s: %.2f dB, %.2f dB, %.2f dB", kind, action, start, table.unpack(levels)))
    for tone, tolerance in ipairs({ 0.5, 0.1, 0.5 }) do
      local expected = tone == 2 and gain - 6 or -6
      assert(math.abs(levels[tone] - expected) < tolerance, "expected " .. expected .. " dB")
    end
  end
  return session
end

local function Measure()
  local session = assert(load_session(folder, "song"))
  print("levels " .. table.concat(Play(session, 0), " "))
  return session
end

local function Arm()
  local session = assert(load_session(folder, "song"))
  local plugin = session:master_out():nth_plugin(1)
  AutomationOf(plugin, moving):clear_list()
  assert(ARDOUR.LuaAPI.set_processor_param(plugin, Parameters(plugin)[names[moving][kind]].control, 0.5))
  SetAutomationState(plugin, moving, ARDOUR.AutoState[mode])
  session:save_state("", false, false, false, false, false)
  return session
end

local function PrintRecorded()
  local session = assert(load_session(folder, "song"))
  local values = {}
  for point in AutomationOf(session:master_out():nth_plugin(1), moving):events():iter() do
    table.insert(values, point.value)
  end
  print("recorded " .. table.concat(values, " "))
  return session
end

local actions = {
  ["make"] = function() return Check(Make()) end,
  ["open"] = function() return Check(Open()) end,
  ["make-for-editor"] = MakeForEditor,
  ["measure"] = Measure,
  ["arm"] = Arm,
  ["recorded"] = PrintRecorded,
}
actions[action]():request_stop(false, false, ARDOUR.TransportRequestSource.TRS_UI)
close_session()
print("done")
io.stdout:flush()
