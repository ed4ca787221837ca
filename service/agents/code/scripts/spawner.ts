/*
 * Holds the spawner as one record: phrases in three languages for recognising and describing it,
 * and four script templates that follow the same plan. In each template a countdown named wait
 * drops by the frame time, and a creature is made once it has run out and fewer than five are
 * alive. Making one sets the countdown back to two seconds. The Godot and Unity templates count
 * the spawner's own children, while the Lua one keeps a list and clears it of the dead before
 * counting.
 */
import type { ScriptKind } from './scriptKind';

/**
 * The countdown starts at 0, so the first creature comes on the first update. It keeps falling
 * while the limit is reached, so a freed place is filled on the next update if two seconds have
 * already passed. In the Godot and Unity templates every child counts towards the limit, even one
 * that wasn't spawned. The Lua loop runs backwards because table.remove shifts later entries down.
 */
export const spawner: ScriptKind = {
  name: 'spawner',
  signs: /spawn|\bwaves? of\b|스폰|소환|웨이브|apparition|vagues? d/i,
  called: {
    en: 'a spawner',
    ko: '스포너',
    fr: 'un générateur d’ennemis',
  },
  wrote: {
    en: 'I wrote {path}: it makes a new creature every few seconds, and waits while enough of them are alive.',
    ko: '{path} 파일을 썼습니다. 몇 초마다 하나씩 만들어 내고, 충분히 살아 있으면 기다립니다.',
    fr: 'J’ai écrit {path} : il fait apparaître une créature toutes les quelques secondes, et attend tant qu’il y en a assez en vie.',
  },
  scripts: {
    gdscript: `class_name {Name}
extends Node2D

signal spawned(creature: Node)

@export var scene: PackedScene
@export var interval: float = 2.0
@export var most_alive: int = 5

var wait: float = 0.0


func _process(delta: float) -> void:
	wait -= delta
	if wait > 0.0 or scene == null or get_child_count() >= most_alive:
		return
	wait = interval
	var creature: Node = scene.instantiate()
	add_child(creature)
	spawned.emit(creature)
`,
    godotSharp: `using Godot;

public partial class {Name} : Node2D
{
    [Signal] public delegate void SpawnedEventHandler(Node creature);

    [Export] public PackedScene Scene;
    [Export] public float Interval = 2f;
    [Export] public int MostAlive = 5;

    private float wait;

    public override void _Process(double delta)
    {
        wait -= (float)delta;
        if (wait > 0f || Scene == null || GetChildCount() >= MostAlive)
            return;
        wait = Interval;
        Node creature = Scene.Instantiate();
        AddChild(creature);
        EmitSignal(SignalName.Spawned, creature);
    }
}
`,
    unity: `using System;
using UnityEngine;

public class {Name} : MonoBehaviour
{
    [SerializeField] private GameObject prefab;
    [SerializeField] private float interval = 2f;
    [SerializeField] private int mostAlive = 5;

    private float wait;

    public event Action<GameObject> Spawned;

    private void Update()
    {
        wait -= Time.deltaTime;
        if (wait > 0f || !prefab || transform.childCount >= mostAlive)
            return;
        wait = interval;
        Spawned?.Invoke(Instantiate(prefab, transform.position, Quaternion.identity, transform));
    }
}
`,
    lua: `local {Name} = {}
{Name}.__index = {Name}

local INTERVAL = 2
local MOST_ALIVE = 5

-- "create" makes one creature. Those that die have to say so in their field "dead".
function {Name}.new(create)
	return setmetatable({ create = create, creatures = {}, wait = 0 }, {Name})
end

function {Name}:update(delta)
	for place = #self.creatures, 1, -1 do
		if self.creatures[place].dead then
			table.remove(self.creatures, place)
		end
	end
	self.wait = self.wait - delta
	if self.wait <= 0 and #self.creatures < MOST_ALIVE then
		self.wait = INTERVAL
		table.insert(self.creatures, self.create())
	end
end

return {Name}
`,
  },
};
