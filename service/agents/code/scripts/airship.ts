/*
 * Holds what is needed to recognise a request for an airship, write it and tell of it. `kindIn`
 * searches the request with `signs`; `writeScript` then fills the script of the project's engine
 * and puts its path into `wrote`. The four scripts run one cycle: drift with the wind, head for
 * the harbour once within reach, dock there, and wait for the call to cast off. A leaving flag
 * then keeps the ship drifting until it is out of reach, as it would otherwise turn back at once.
 * A change to this cycle has to be made in all four.
 */
import type { ScriptKind } from './scriptKind';

/**
 * `signs` takes `floats` and `floating` but not a bare `float`, which is also a type in code.
 * `speed` is the wind's when the request gives none; Unity keeps its own 1.5. At 40 and a `delta`
 * of 0.5 a ship 150 from its harbour is within 160 and moves 20 closer, to 130. The last step
 * lands exactly on the harbour, so comparing positions works; Lua tests the distance first, which
 * also avoids dividing by zero. Without a harbour the ship just drifts, except in Lua, where `new`
 * must be given one.
 */
export const airship: ScriptKind = {
  name: 'airship',
  signs:
    /airship|blimp|balloon|\bboat|\braft|\bships?\b|\bdrift|\bfloat(?:s|ing)\b|비행선|열기구|돛단배|떠다니|표류|dirigeable|montgolfière|bateau|navire|dérive/i,
  called: {
    en: 'an airship that drifts and docks',
    ko: '떠다니다 정박하는 비행선',
    fr: 'un dirigeable qui dérive et accoste',
  },
  wrote: {
    en: 'I wrote {path}: it drifts with the wind, docks at its harbour when it comes near, and stays until it is told to cast off.',
    ko: '{path} 파일을 썼습니다. 바람을 따라 떠다니다 항구에 가까워지면 정박하고, 떠나라고 할 때까지 머뭅니다.',
    fr: 'J’ai écrit {path} : il dérive au gré du vent, accoste à son port quand il s’en approche et y reste jusqu’à ce qu’on l’envoie repartir.',
  },
  speed: 40,
  scripts: {
    gdscript: `class_name {Name}
extends CharacterBody2D

signal docked
signal departed

@export var wind: Vector2 = Vector2({speed}.0, 0.0)
@export var sway: float = 12.0
@export var harbour: Node2D
@export var reach: float = 160.0

var is_docked: bool = false
var is_leaving: bool = false
var time: float = 0.0


func _physics_process(delta: float) -> void:
	if is_docked:
		return
	time += delta
	var is_near: bool = harbour != null and global_position.distance_to(harbour.global_position) < reach
	is_leaving = is_leaving and is_near
	if not is_near or is_leaving:
		global_position += (wind + Vector2(0.0, cos(time) * sway)) * delta
		return
	global_position = global_position.move_toward(harbour.global_position, wind.length() * delta)
	if global_position == harbour.global_position:
		is_docked = true
		docked.emit()


func cast_off() -> void:
	if is_docked:
		is_docked = false
		is_leaving = true
		departed.emit()
`,
    godotSharp: `using Godot;

public partial class {Name} : CharacterBody2D
{
    [Signal] public delegate void DockedEventHandler();
    [Signal] public delegate void DepartedEventHandler();

    [Export] public Vector2 Wind = new Vector2({speed}f, 0f);
    [Export] public float Sway = 12f;
    [Export] public Node2D Harbour;
    [Export] public float Reach = 160f;

    private bool isDocked;
    private bool isLeaving;
    private float time;

    public override void _PhysicsProcess(double delta)
    {
        if (isDocked)
            return;
        float step = (float)delta;
        time += step;
        bool isNear = Harbour != null && GlobalPosition.DistanceTo(Harbour.GlobalPosition) < Reach;
        isLeaving = isLeaving && isNear;
        if (!isNear || isLeaving)
        {
            GlobalPosition += (Wind + new Vector2(0f, Mathf.Cos(time) * Sway)) * step;
            return;
        }
        GlobalPosition = GlobalPosition.MoveToward(Harbour.GlobalPosition, Wind.Length() * step);
        isDocked = GlobalPosition == Harbour.GlobalPosition;
        if (isDocked)
            EmitSignal(SignalName.Docked);
    }

    public void CastOff()
    {
        if (!isDocked)
            return;
        isDocked = false;
        isLeaving = true;
        EmitSignal(SignalName.Departed);
    }
}
`,
    unity: `using System;
using UnityEngine;

public class {Name} : MonoBehaviour
{
    [SerializeField] private Vector3 wind = new Vector3(1.5f, 0f, 0f);
    [SerializeField] private float sway = 0.4f;
    [SerializeField] private Transform harbour;
    [SerializeField] private float reach = 4f;

    private bool isDocked;
    private bool isLeaving;

    public event Action Docked;
    public event Action Departed;

    private void Update()
    {
        if (isDocked)
            return;
        bool isNear = harbour && Vector3.Distance(transform.position, harbour.position) < reach;
        isLeaving = isLeaving && isNear;
        if (!isNear || isLeaving)
        {
            transform.position += (wind + Vector3.up * (Mathf.Cos(Time.time) * sway)) * Time.deltaTime;
            return;
        }
        float step = wind.magnitude * Time.deltaTime;
        transform.position = Vector3.MoveTowards(transform.position, harbour.position, step);
        isDocked = transform.position == harbour.position;
        if (isDocked)
            Docked?.Invoke();
    }

    public void CastOff()
    {
        if (!isDocked)
            return;
        isDocked = false;
        isLeaving = true;
        Departed?.Invoke();
    }
}
`,
    lua: `local {Name} = {}
{Name}.__index = {Name}

local WIND = {speed}
local SWAY = 12
local REACH = 160

-- "harbour" is where it docks: a table with x and y.
function {Name}.new(x, y, harbour)
	return setmetatable({ x = x, y = y, harbour = harbour, time = 0, docked = false, leaving = false }, {Name})
end

function {Name}:update(delta)
	if self.docked then
		return
	end
	self.time = self.time + delta
	local dx, dy = self.harbour.x - self.x, self.harbour.y - self.y
	local distance = math.sqrt(dx * dx + dy * dy)
	self.leaving = self.leaving and distance < REACH
	if distance >= REACH or self.leaving then
		self.x = self.x + WIND * delta
		self.y = self.y + math.cos(self.time) * SWAY * delta
	elseif distance <= WIND * delta then
		self.x, self.y, self.docked = self.harbour.x, self.harbour.y, true
	else
		self.x = self.x + dx / distance * WIND * delta
		self.y = self.y + dy / distance * WIND * delta
	end
end

function {Name}:castOff()
	self.leaving = self.docked
	self.docked = false
end

return {Name}
`,
  },
};
