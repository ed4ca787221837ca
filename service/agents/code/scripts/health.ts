/*
 * Gives the record for hit points, kept as one current amount that starts at its maximum. Damage
 * lowers it and healing raises it, each stopping at its own bound. The engine scripts announce the
 * new amount before announcing that it is empty; Lua only has an optional callback for the latter.
 */
import type { ScriptKind } from './scriptKind';

export const health: ScriptKind = {
  name: 'health',
  signs: /health|damage|\bhp\b|\blives\b|체력|피해|생명|points? de vie|dégâts|santé/i,
  called: {
    en: 'health',
    ko: '체력',
    fr: 'des points de vie',
  },
  wrote: {
    en: 'I wrote {path}: it counts damage and healing, and tells others when nothing is left.',
    ko: '{path} 파일을 썼습니다. 피해와 회복을 세고, 다 떨어지면 다른 곳에 알립니다.',
    fr: 'J’ai écrit {path} : il compte les dégâts et les soins, et prévient quand il ne reste rien.',
  },
  scripts: {
    gdscript: `class_name {Name}
extends Node

signal changed(current: int)
signal emptied

@export var most: int = 100

@onready var current: int = most


func take_damage(amount: int) -> void:
	if current == 0:
		return
	current = maxi(current - amount, 0)
	changed.emit(current)
	if current == 0:
		emptied.emit()


func heal(amount: int) -> void:
	current = mini(current + amount, most)
	changed.emit(current)
`,
    godotSharp: `using Godot;

public partial class {Name} : Node
{
    [Signal] public delegate void ChangedEventHandler(int current);
    [Signal] public delegate void EmptiedEventHandler();

    [Export] public int Most = 100;

    public int Current { get; private set; }

    public override void _Ready()
    {
        Current = Most;
    }

    public void TakeDamage(int amount)
    {
        if (Current == 0)
            return;
        Current = Mathf.Max(Current - amount, 0);
        EmitSignal(SignalName.Changed, Current);
        if (Current == 0)
            EmitSignal(SignalName.Emptied);
    }

    public void Heal(int amount)
    {
        Current = Mathf.Min(Current + amount, Most);
        EmitSignal(SignalName.Changed, Current);
    }
}
`,
    unity: `using System;
using UnityEngine;

public class {Name} : MonoBehaviour
{
    [SerializeField] private int most = 100;

    public event Action<int> Changed;
    public event Action Emptied;

    public int Current { get; private set; }

    private void Awake()
    {
        Current = most;
    }

    public void TakeDamage(int amount)
    {
        if (Current == 0)
            return;
        Current = Mathf.Max(Current - amount, 0);
        Changed?.Invoke(Current);
        if (Current == 0)
            Emptied?.Invoke();
    }

    public void Heal(int amount)
    {
        Current = Mathf.Min(Current + amount, most);
        Changed?.Invoke(Current);
    }
}
`,
    lua: `local {Name} = {}
{Name}.__index = {Name}

function {Name}.new(most, onEmptied)
	return setmetatable({ most = most, current = most, onEmptied = onEmptied }, {Name})
end

function {Name}:takeDamage(amount)
	if self.current == 0 then
		return
	end
	self.current = math.max(self.current - amount, 0)
	if self.current == 0 and self.onEmptied then
		self.onEmptied()
	end
end

function {Name}:heal(amount)
	self.current = math.min(self.current + amount, self.most)
end

return {Name}
`,
  },
};
