/*
 * Holds what is needed to recognise a request for a projectile, answer it in three languages and
 * produce its source for four targets. The sources share one flow: move along the facing
 * direction, count the life down, and end on the first contact or when the life runs out. The
 * engine scripts remove themselves, while the Lua one returns false from update and leaves it to
 * its caller to drop it.
 */
import type { ScriptKind } from './scriptKind';

/**
 * Braces such as {speed} without a dollar sign stay literal text in these template strings. The
 * speed must be whole, since {speed}.0 turns 600 into 600.0; with a life of 3 seconds that reaches
 * 1800 pixels. Unity measures in world units, so it keeps its own 12. Damage goes to a method on
 * the struck object itself, and an object without it still ends the bullet. Lua calls takeDamage
 * unchecked, on every target in reach: offsets 9 and 7 give 130, below 144, so that hits.
 */
export const bullet: ScriptKind = {
  name: 'bullet',
  signs:
    /bullet|projectile|\barrows?\b|fireball|missile|\brocket|총알|화살|발사체|미사일|\bballes?\b|flèche|boule de feu/i,
  called: {
    en: 'a bullet',
    ko: '총알',
    fr: 'un projectile',
  },
  wrote: {
    en: 'I wrote {path}: it flies straight ahead, hurts what it hits, and vanishes after a few seconds.',
    ko: '{path} 파일을 썼습니다. 앞으로 곧게 날아가 맞은 대상에게 피해를 주고, 몇 초 뒤에 사라집니다.',
    fr: 'J’ai écrit {path} : il file tout droit, blesse ce qu’il touche et disparaît au bout de quelques secondes.',
  },
  speed: 600,
  scripts: {
    gdscript: `class_name {Name}
extends Area2D

@export var speed: float = {speed}.0
@export var damage: int = 10
@export var life: float = 3.0


func _ready() -> void:
	body_entered.connect(hit)


func _physics_process(delta: float) -> void:
	position += transform.x * speed * delta
	life -= delta
	if life <= 0.0:
		queue_free()


func hit(target: Node2D) -> void:
	if target.has_method("take_damage"):
		target.call("take_damage", damage)
	queue_free()
`,
    godotSharp: `using Godot;

public partial class {Name} : Area2D
{
    [Export] public float Speed = {speed}f;
    [Export] public int Damage = 10;
    [Export] public float Life = 3f;

    public override void _Ready()
    {
        BodyEntered += Hit;
    }

    public override void _PhysicsProcess(double delta)
    {
        Position += Transform.X * Speed * (float)delta;
        Life -= (float)delta;
        if (Life <= 0f)
            QueueFree();
    }

    private void Hit(Node2D target)
    {
        if (target.HasMethod("TakeDamage"))
            target.Call("TakeDamage", Damage);
        QueueFree();
    }
}
`,
    unity: `using UnityEngine;

[RequireComponent(typeof(Rigidbody2D), typeof(Collider2D))]
public class {Name} : MonoBehaviour
{
    [SerializeField] private float speed = 12f;
    [SerializeField] private int damage = 10;
    [SerializeField] private float life = 3f;

    private void Start()
    {
        GetComponent<Rigidbody2D>().bodyType = RigidbodyType2D.Kinematic;
        Destroy(gameObject, life);
    }

    private void Update()
    {
        transform.Translate(Vector3.right * (speed * Time.deltaTime));
    }

    private void OnTriggerEnter2D(Collider2D other)
    {
        other.SendMessage("TakeDamage", damage, SendMessageOptions.DontRequireReceiver);
        Destroy(gameObject);
    }
}
`,
    lua: `local {Name} = {}
{Name}.__index = {Name}

local SPEED = {speed}
local DAMAGE = 10
local LIFE = 3
local REACH = 12

-- "angle" is where it flies, in radians.
function {Name}.new(x, y, angle)
	return setmetatable({ x = x, y = y, angle = angle, life = LIFE }, {Name})
end

-- Gives whether it is still flying.
function {Name}:update(delta, targets)
	self.x = self.x + math.cos(self.angle) * SPEED * delta
	self.y = self.y + math.sin(self.angle) * SPEED * delta
	self.life = self.life - delta
	for _, target in ipairs(targets) do
		local dx, dy = target.x - self.x, target.y - self.y
		if dx * dx + dy * dy < REACH * REACH then
			target:takeDamage(DAMAGE)
			self.life = 0
		end
	end
	return self.life > 0
end

return {Name}
`,
  },
};
