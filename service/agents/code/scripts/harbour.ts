/*
 * Contains a docking area that admits arrivals while there is room and announces what happened to
 * them. The list of docked ships is the shared state: arriving adds to it, leaving removes from
 * it, and its length against the number of berths decides admission. In the engines, entering and
 * leaving the area drive this; in Lua the caller must call receive and release itself.
 */
import type { ScriptKind } from './scriptKind';

/**
 * With 3 berths, the third arrival finds 2 ships and docks, and the fourth finds 3 and is turned
 * away. Refused ships are not stored, so their departure is silent, and a berth that comes free is
 * not offered to them while they wait inside; they have to enter again. Nothing checks what kind
 * of body arrives. A ship is listed before docked is announced and removed before departed is, so
 * listeners find the list up to date. Lua's release returns right after table.remove, because
 * removal shifts the later entries under the running loop. Unity makes the body kinematic so that
 * gravity doesn't pull the harbour down.
 */
export const harbour: ScriptKind = {
  name: 'harbour',
  signs: /harbou?r|\bpier\b|\bdock\b|\bport\b|\bquay|항구|부두|선착장|\bquai\b/i,
  called: {
    en: 'a harbour',
    ko: '항구',
    fr: 'un port',
  },
  wrote: {
    en: 'I wrote {path}: it takes in the ships that reach it until every berth is full, and tells others who docks, who leaves and who is turned away.',
    ko: '{path} 파일을 썼습니다. 자리가 찰 때까지 들어오는 배를 받고, 누가 정박하고 떠나고 돌아갔는지 알립니다.',
    fr: 'J’ai écrit {path} : il accueille les navires qui l’atteignent tant qu’il reste une place, et dit qui accoste, qui repart et qui est refusé.',
  },
  scripts: {
    gdscript: `class_name {Name}
extends Area2D

signal docked(ship: Node2D)
signal departed(ship: Node2D)
signal turned_away(ship: Node2D)

@export var berths: int = 3

var ships: Array[Node2D] = []


func _ready() -> void:
	body_entered.connect(receive)
	body_exited.connect(release)


func receive(ship: Node2D) -> void:
	if ships.size() < berths:
		ships.append(ship)
		docked.emit(ship)
	else:
		turned_away.emit(ship)


func release(ship: Node2D) -> void:
	if ship in ships:
		ships.erase(ship)
		departed.emit(ship)
`,
    godotSharp: `using System.Collections.Generic;
using Godot;

public partial class {Name} : Area2D
{
    [Signal] public delegate void DockedEventHandler(Node2D ship);
    [Signal] public delegate void DepartedEventHandler(Node2D ship);
    [Signal] public delegate void TurnedAwayEventHandler(Node2D ship);

    [Export] public int Berths = 3;

    private readonly List<Node2D> ships = new();

    public override void _Ready()
    {
        BodyEntered += Receive;
        BodyExited += Release;
    }

    private void Receive(Node2D ship)
    {
        bool hasRoom = ships.Count < Berths;
        if (hasRoom)
            ships.Add(ship);
        EmitSignal(hasRoom ? SignalName.Docked : SignalName.TurnedAway, ship);
    }

    private void Release(Node2D ship)
    {
        if (ships.Remove(ship))
            EmitSignal(SignalName.Departed, ship);
    }
}
`,
    unity: `using System;
using System.Collections.Generic;
using UnityEngine;

[RequireComponent(typeof(Rigidbody2D), typeof(Collider2D))]
public class {Name} : MonoBehaviour
{
    [SerializeField] private int berths = 3;

    private readonly List<GameObject> ships = new List<GameObject>();

    public event Action<GameObject> Docked;
    public event Action<GameObject> Departed;
    public event Action<GameObject> TurnedAway;

    private void Awake()
    {
        GetComponent<Rigidbody2D>().bodyType = RigidbodyType2D.Kinematic;
    }

    private void OnTriggerEnter2D(Collider2D other)
    {
        if (ships.Count < berths)
        {
            ships.Add(other.gameObject);
            Docked?.Invoke(other.gameObject);
        }
        else
        {
            TurnedAway?.Invoke(other.gameObject);
        }
    }

    private void OnTriggerExit2D(Collider2D other)
    {
        if (ships.Remove(other.gameObject))
            Departed?.Invoke(other.gameObject);
    }
}
`,
    lua: `local {Name} = {}
{Name}.__index = {Name}

-- "tell" gets to hear who docks, departs or is turned away.
function {Name}.new(berths, tell)
	return setmetatable({ berths = berths, ships = {}, tell = tell }, {Name})
end

function {Name}:receive(ship)
	local hasRoom = #self.ships < self.berths
	if hasRoom then
		table.insert(self.ships, ship)
	end
	self.tell(hasRoom and "docked" or "turned away", ship)
	return hasRoom
end

function {Name}:release(ship)
	for place, docked in ipairs(self.ships) do
		if docked == ship then
			table.remove(self.ships, place)
			self.tell("departed", ship)
			return
		end
	end
end

return {Name}
`,
  },
};
