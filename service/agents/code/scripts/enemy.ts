/*
 * Supplies a walking enemy that holds one piece of steering state, a horizontal direction. Each
 * step first decides that direction and then turns it into movement. Seeing the target takes
 * priority over turning round, so patrol rules apply only while the target is out of sight or, in
 * the engine scripts, not set.
 */
import type { ScriptKind } from './scriptKind';

/**
 * With the enemy at x 100 and the target at 40, the sign of -60 gives -1, so it walks left.
 * Godot's wall test reflects the previous move_and_slide, which is why it can be read before the
 * new move. Vertical velocity is carried over, or falling would restart at each step. Unity tells
 * walls from floors by the contact normal: a floor gives x 0, an upright wall 1 or -1, and only
 * values beyond 0.5 turn it. Lua measures sight along x alone and expects from to be below to;
 * after a chase beyond either end it heads back.
 */
export const enemy: ScriptKind = {
  name: 'enemy',
  signs: /enem(?:y|ies)|monster|zombie|\bguard|몬스터|적(?=을|이|과|\s)|괴물|ennemi|monstre|\bgarde\b/i,
  called: {
    en: 'an enemy',
    ko: '적',
    fr: 'un ennemi',
  },
  wrote: {
    en: 'I wrote {path}: it walks its beat, turns at walls and goes for the player when they come close.',
    ko: '{path} 파일을 썼습니다. 정해진 길을 오가다 벽에서 돌아서고, 플레이어가 가까이 오면 쫓아갑니다.',
    fr: 'J’ai écrit {path} : il fait sa ronde, se retourne aux murs et poursuit le joueur qui approche.',
  },
  speed: 80,
  scripts: {
    gdscript: `class_name {Name}
extends CharacterBody2D

@export var speed: float = {speed}.0
@export var sight: float = 240.0
@export var target: Node2D

var direction: float = 1.0
var gravity: float = ProjectSettings.get_setting("physics/2d/default_gravity")


func _physics_process(delta: float) -> void:
	velocity.y += gravity * delta
	if target and global_position.distance_to(target.global_position) < sight:
		direction = signf(target.global_position.x - global_position.x)
	elif is_on_wall():
		direction = -direction
	velocity.x = direction * speed
	move_and_slide()
`,
    godotSharp: `using Godot;

public partial class {Name} : CharacterBody2D
{
    [Export] public float Speed = {speed}f;
    [Export] public float Sight = 240f;
    [Export] public Node2D Target;

    private float direction = 1f;

    public override void _PhysicsProcess(double delta)
    {
        if (Target != null && GlobalPosition.DistanceTo(Target.GlobalPosition) < Sight)
            direction = Mathf.Sign(Target.GlobalPosition.X - GlobalPosition.X);
        else if (IsOnWall())
            direction = -direction;
        Velocity = new Vector2(direction * Speed, Velocity.Y + 980f * (float)delta);
        MoveAndSlide();
    }
}
`,
    unity: `using UnityEngine;

[RequireComponent(typeof(Rigidbody2D))]
public class {Name} : MonoBehaviour
{
    [SerializeField] private float speed = 3f;
    [SerializeField] private float sight = 5f;
    [SerializeField] private Transform target;

    private Rigidbody2D body;
    private float direction = 1f;

    private void Awake()
    {
        body = GetComponent<Rigidbody2D>();
    }

    private void FixedUpdate()
    {
        if (target && Vector2.Distance(transform.position, target.position) < sight)
            direction = Mathf.Sign(target.position.x - transform.position.x);
        body.velocity = new Vector2(direction * speed, body.velocity.y);
    }

    private void OnCollisionEnter2D(Collision2D collision)
    {
        if (Mathf.Abs(collision.GetContact(0).normal.x) > 0.5f)
            direction = -direction;
    }
}
`,
    lua: `local {Name} = {}
{Name}.__index = {Name}

local SPEED = {speed}
local SIGHT = 240

function {Name}.new(x, from, to)
	return setmetatable({ x = x, from = from, to = to, direction = 1 }, {Name})
end

function {Name}:update(delta, player)
	if math.abs(player.x - self.x) < SIGHT then
		self.direction = player.x < self.x and -1 or 1
	elseif self.x <= self.from then
		self.direction = 1
	elseif self.x >= self.to then
		self.direction = -1
	end
	self.x = self.x + self.direction * SPEED * delta
end

return {Name}
`,
  },
};
