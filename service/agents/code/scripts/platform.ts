/*
 * Defines a platform that shuttles between two points and pauses on arrival. A rest timer gates
 * each step: while it is above zero nothing moves, and it starts at zero, so the first trip begins
 * at once. On arrival the direction is reversed and the timer refilled. The engine scripts
 * remember the starting point and a returning flag, while Lua swaps its two ends.
 */
import type { ScriptKind } from './scriptKind';

/**
 * The lookahead in signs keeps "platformer" from matching. Godot's y axis points down, so -200
 * goes up, taking about 3.3 seconds at 60; Unity's points up, hence +4. Moving toward the goal
 * never passes it and lands on it, which lets the arrival test be an equality. Unity tests arrival
 * before moving, because MovePosition takes effect only in the physics step that follows. In Lua,
 * at 99.5 on the way to 100 with a step of 1, the rest is shorter than the step, so y becomes 100
 * and the ends swap, making to the next goal.
 */
export const platform: ScriptKind = {
  name: 'platform',
  signs: /platform(?!er)|\blift\b|elevator|발판|승강기|엘리베이터|plate-?forme|ascenseur/i,
  called: {
    en: 'a moving platform',
    ko: '움직이는 발판',
    fr: 'une plateforme mobile',
  },
  wrote: {
    en: 'I wrote {path}: it travels to the end of its way and back, with a rest at both ends.',
    ko: '{path} 파일을 썼습니다. 길 끝까지 갔다가 돌아오고, 양쪽 끝에서 잠시 멈춥니다.',
    fr: 'J’ai écrit {path} : elle va au bout de son trajet et revient, avec une pause à chaque extrémité.',
  },
  speed: 60,
  scripts: {
    gdscript: `class_name {Name}
extends AnimatableBody2D

@export var way: Vector2 = Vector2(0.0, -200.0)
@export var speed: float = {speed}.0
@export var pause: float = 1.0

var rest: float = 0.0
var is_returning: bool = false

@onready var start: Vector2 = position


func _physics_process(delta: float) -> void:
	rest -= delta
	if rest > 0.0:
		return
	var goal: Vector2 = start if is_returning else start + way
	position = position.move_toward(goal, speed * delta)
	if position == goal:
		is_returning = not is_returning
		rest = pause
`,
    godotSharp: `using Godot;

public partial class {Name} : AnimatableBody2D
{
    [Export] public Vector2 Way = new Vector2(0f, -200f);
    [Export] public float Speed = {speed}f;
    [Export] public float Pause = 1f;

    private Vector2 start;
    private float rest;
    private bool isReturning;

    public override void _Ready()
    {
        start = Position;
    }

    public override void _PhysicsProcess(double delta)
    {
        rest -= (float)delta;
        if (rest > 0f)
            return;
        Vector2 goal = isReturning ? start : start + Way;
        Position = Position.MoveToward(goal, Speed * (float)delta);
        if (Position != goal)
            return;
        isReturning = !isReturning;
        rest = Pause;
    }
}
`,
    unity: `using UnityEngine;

[RequireComponent(typeof(Rigidbody2D))]
public class {Name} : MonoBehaviour
{
    [SerializeField] private Vector2 way = new Vector2(0f, 4f);
    [SerializeField] private float speed = 2f;
    [SerializeField] private float pause = 1f;

    private Rigidbody2D body;
    private Vector2 start;
    private float rest;
    private bool isReturning;

    private void Awake()
    {
        body = GetComponent<Rigidbody2D>();
        body.bodyType = RigidbodyType2D.Kinematic;
        start = body.position;
    }

    private void FixedUpdate()
    {
        rest -= Time.fixedDeltaTime;
        if (rest > 0f)
            return;
        Vector2 goal = isReturning ? start : start + way;
        if (body.position == goal)
        {
            isReturning = !isReturning;
            rest = pause;
            return;
        }
        body.MovePosition(Vector2.MoveTowards(body.position, goal, speed * Time.fixedDeltaTime));
    }
}
`,
    lua: `local {Name} = {}
{Name}.__index = {Name}

local SPEED = {speed}
local PAUSE = 1

-- It travels between two heights.
function {Name}.new(x, from, to)
	return setmetatable({ x = x, y = from, from = from, to = to, rest = 0 }, {Name})
end

function {Name}:update(delta)
	self.rest = self.rest - delta
	if self.rest > 0 then
		return
	end
	local way = self.to - self.y
	if math.abs(way) > SPEED * delta then
		self.y = self.y + (way > 0 and 1 or -1) * SPEED * delta
		return
	end
	self.y = self.to
	self.from, self.to = self.to, self.from
	self.rest = PAUSE
end

return {Name}
`,
  },
};
