/*
 * Offers a timer that idles until it is started, then reports whole seconds as they pass. The
 * remaining time is also the running flag: zero means stopped, and starting sets it back to the
 * full duration, even in the middle of a run. Each update compares the rounded-up seconds before
 * and after subtracting the delta.
 */
import type { ScriptKind } from './scriptKind';

/**
 * Going from 3.02 to 2.97 lowers the rounded-up value from 4 to 3, so 3 is reported. A start at 10
 * doesn't report 10 itself; the first tick is 9. One long frame from 4.2 to 1.7 gives a single
 * tick of 2. Clamping to 0 makes the equality test for the end exact, and the tick of 0 comes
 * before the end signal. In Lua that last tick is the only sign of the end. Unity uses Begin
 * because it would call a method named Start by itself.
 */
export const countdown: ScriptKind = {
  name: 'countdown',
  signs:
    /count-?down|\btimers?\b|time limit|stopwatch|타이머|제한 시간|카운트다운|compte à rebours|minuteur|chronomètre/i,
  called: {
    en: 'a countdown',
    ko: '타이머',
    fr: 'un compte à rebours',
  },
  wrote: {
    en: 'I wrote {path}: it counts down once it is started, tells others every second, and says when time is up.',
    ko: '{path} 파일을 썼습니다. 시작하면 초를 거꾸로 세어 매초 알리고, 시간이 다 되면 알려 줍니다.',
    fr: 'J’ai écrit {path} : une fois lancé, il décompte, prévient à chaque seconde et dit quand le temps est écoulé.',
  },
  scripts: {
    gdscript: `class_name {Name}
extends Node

signal ticked(seconds: int)
signal ended

@export var duration: float = {seconds}.0

var remaining: float = 0.0


func start() -> void:
	remaining = duration


func _process(delta: float) -> void:
	if remaining <= 0.0:
		return
	var before: int = ceili(remaining)
	remaining = maxf(remaining - delta, 0.0)
	if ceili(remaining) < before:
		ticked.emit(ceili(remaining))
	if remaining == 0.0:
		ended.emit()
`,
    godotSharp: `using Godot;

public partial class {Name} : Node
{
    [Signal] public delegate void TickedEventHandler(int seconds);
    [Signal] public delegate void EndedEventHandler();

    [Export] public float Duration = {seconds}f;

    private float remaining;

    public void Start()
    {
        remaining = Duration;
    }

    public override void _Process(double delta)
    {
        if (remaining <= 0f)
            return;
        int before = Mathf.CeilToInt(remaining);
        remaining = Mathf.Max(remaining - (float)delta, 0f);
        if (Mathf.CeilToInt(remaining) < before)
            EmitSignal(SignalName.Ticked, Mathf.CeilToInt(remaining));
        if (remaining == 0f)
            EmitSignal(SignalName.Ended);
    }
}
`,
    unity: `using System;
using UnityEngine;

public class {Name} : MonoBehaviour
{
    [SerializeField] private float duration = {seconds}f;

    private float remaining;

    public event Action<int> Ticked;
    public event Action Ended;

    public void Begin()
    {
        remaining = duration;
    }

    private void Update()
    {
        if (remaining <= 0f)
            return;
        int before = Mathf.CeilToInt(remaining);
        remaining = Mathf.Max(remaining - Time.deltaTime, 0f);
        if (Mathf.CeilToInt(remaining) < before)
            Ticked?.Invoke(Mathf.CeilToInt(remaining));
        if (remaining == 0f)
            Ended?.Invoke();
    }
}
`,
    lua: `local {Name} = {}
{Name}.__index = {Name}

-- "onTick" gets the seconds that are left, down to 0.
function {Name}.new(onTick, duration)
	return setmetatable({ onTick = onTick, duration = duration or {seconds}, remaining = 0 }, {Name})
end

function {Name}:start()
	self.remaining = self.duration
end

function {Name}:update(delta)
	if self.remaining <= 0 then
		return
	end
	local before = math.ceil(self.remaining)
	self.remaining = math.max(self.remaining - delta, 0)
	if math.ceil(self.remaining) < before then
		self.onTick(math.ceil(self.remaining))
	end
end

return {Name}
`,
  },
};
