/*
 * Describes a collectible and holds its sources, which wait for contact, check who made it, report
 * the value once and then go away. The engine scripts announce the value through a signal or
 * event, whereas Lua hands it back as the result of update.
 */
import type { ScriptKind } from './scriptKind';

/**
 * Touching is not enough in the engines: the other body must be in the "player" group in Godot or
 * carry the "Player" tag in Unity, or the coin stays. The value is sent before removal is
 * requested, so listeners run while the coin still exists. In Lua the collected flag stops a
 * second payout while the player stands there. Offsets 10 and 12 give 244, within 16 squared or
 * 256, so the value is returned. A missing value becomes 1, but 0 stays 0 because Lua treats it as
 * true.
 */
export const coin: ScriptKind = {
  name: 'coin',
  signs:
    /\bcoins?\b|\bgems?\b|pick-?ups?\b|collectib|collectab|treasure|동전|코인|보석|보물|줍는|pièces? d|gemme|trésor|ramasser/i,
  called: {
    en: 'a coin to collect',
    ko: '줍는 동전',
    fr: 'une pièce à ramasser',
  },
  wrote: {
    en: 'I wrote {path}: it disappears when the player touches it, and tells others what it was worth.',
    ko: '{path} 파일을 썼습니다. 플레이어가 닿으면 사라지고, 얼마짜리였는지 알립니다.',
    fr: 'J’ai écrit {path} : il disparaît quand le joueur le touche, et dit combien il valait.',
  },
  scripts: {
    gdscript: `class_name {Name}
extends Area2D

signal collected(value: int)

@export var value: int = 1
## Whoever collects it has to be in this group.
@export var collectors: String = "player"


func _ready() -> void:
	body_entered.connect(collect)


func collect(by: Node2D) -> void:
	if by.is_in_group(collectors):
		collected.emit(value)
		queue_free()
`,
    godotSharp: `using Godot;

public partial class {Name} : Area2D
{
    [Signal] public delegate void CollectedEventHandler(int value);

    [Export] public int Value = 1;
    /// <summary>Whoever collects it has to be in this group.</summary>
    [Export] public string Collectors = "player";

    public override void _Ready()
    {
        BodyEntered += Collect;
    }

    private void Collect(Node2D by)
    {
        if (!by.IsInGroup(Collectors))
            return;
        EmitSignal(SignalName.Collected, Value);
        QueueFree();
    }
}
`,
    unity: `using System;
using UnityEngine;

[RequireComponent(typeof(Collider2D))]
public class {Name} : MonoBehaviour
{
    [SerializeField] private int value = 1;

    public event Action<int> Collected;

    private void OnTriggerEnter2D(Collider2D other)
    {
        if (!other.CompareTag("Player"))
            return;
        Collected?.Invoke(value);
        Destroy(gameObject);
    }
}
`,
    lua: `local {Name} = {}
{Name}.__index = {Name}

local REACH = 16

function {Name}.new(x, y, value)
	return setmetatable({ x = x, y = y, value = value or 1, collected = false }, {Name})
end

-- Gives what it was worth when the player has just collected it, else 0.
function {Name}:update(player)
	local dx, dy = player.x - self.x, player.y - self.y
	if self.collected or dx * dx + dy * dy > REACH * REACH then
		return 0
	end
	self.collected = true
	return self.value
end

return {Name}
`,
  },
};
