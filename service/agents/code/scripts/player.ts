/*
 * Holds the playable character, with side-view sources for four targets and an extra GDScript one
 * for 3D. Each step works out horizontal speed from input and vertical speed from gravity or a
 * jump, then applies both. Jumping needs ground contact: the engines ask physics for it, while Lua
 * compares y with the height at which the character was created. Vertical speed is the state that
 * lasts between steps.
 */
import type { ScriptKind } from './scriptKind';

/**
 * In 2D Godot and Lua, y grows downward, so a jump is negative; in3d has y upward and reverses
 * both signs. There get_vector limits the input length to 1, so diagonals aren't faster, and
 * forward gives -1, which becomes -z, turned by the body's basis. Unity's button press lasts one
 * frame, perhaps without a physics step, so Update stores it with |= and FixedUpdate uses it.
 * Clearing it even when no jump happened keeps a press in mid-air from firing on landing. In Lua,
 * left and right together cancel to 0, and math.min stops the fall at the floor.
 */
export const player: ScriptKind = {
  name: 'player',
  signs: /player|hero(?:ine)?\b|character|플레이어|주인공|캐릭터|joueu|héro|personnage/i,
  called: {
    en: 'a player',
    ko: '플레이어',
    fr: 'un joueur',
  },
  wrote: {
    en: 'I wrote {path}: it moves, jumps and falls at a speed that you can set in the inspector.',
    ko: '{path} 파일을 썼습니다. 움직이고 뛰고 떨어지며, 속도는 인스펙터에서 정할 수 있습니다.',
    fr: 'J’ai écrit {path} : il marche, saute et tombe à une vitesse réglable dans l’inspecteur.',
  },
  speed: 220,
  scripts: {
    gdscript: `class_name {Name}
extends CharacterBody2D

@export var speed: float = {speed}.0
@export var jump_speed: float = {jump}.0

var gravity: float = ProjectSettings.get_setting("physics/2d/default_gravity")


func _physics_process(delta: float) -> void:
	if not is_on_floor():
		velocity.y += gravity * delta
	elif Input.is_action_just_pressed("{up}"):
		velocity.y = -jump_speed
	velocity.x = Input.get_axis("{left}", "{right}") * speed
	move_and_slide()
`,
    godotSharp: `using Godot;

public partial class {Name} : CharacterBody2D
{
    [Export] public float Speed = {speed}f;
    [Export] public float JumpSpeed = {jump}f;

    private readonly float gravity = ProjectSettings.GetSetting("physics/2d/default_gravity").AsSingle();

    public override void _PhysicsProcess(double delta)
    {
        Vector2 velocity = Velocity;
        if (!IsOnFloor())
            velocity.Y += gravity * (float)delta;
        else if (Input.IsActionJustPressed("{up}"))
            velocity.Y = -JumpSpeed;
        velocity.X = Input.GetAxis("{left}", "{right}") * Speed;
        Velocity = velocity;
        MoveAndSlide();
    }
}
`,
    unity: `using UnityEngine;

[RequireComponent(typeof(Rigidbody2D))]
public class {Name} : MonoBehaviour
{
    [SerializeField] private float speed = 6f;
    [SerializeField] private float jumpSpeed = 9f;
    [SerializeField] private LayerMask ground = ~0;

    private Rigidbody2D body;
    private bool jumps;

    private void Awake()
    {
        body = GetComponent<Rigidbody2D>();
    }

    private void Update()
    {
        jumps |= Input.GetButtonDown("Jump");
    }

    private void FixedUpdate()
    {
        Vector2 velocity = body.velocity;
        velocity.x = Input.GetAxis("Horizontal") * speed;
        if (jumps && body.IsTouchingLayers(ground))
            velocity.y = jumpSpeed;
        jumps = false;
        body.velocity = velocity;
    }
}
`,
    lua: `local {Name} = {}
{Name}.__index = {Name}

local SPEED = {speed}
local JUMP_SPEED = {jump}
local GRAVITY = 980

function {Name}.new(x, y)
	return setmetatable({ x = x, y = y, velocityY = 0, floor = y }, {Name})
end

-- "input" says what is pressed: left, right, jump.
function {Name}:update(delta, input)
	local direction = (input.right and 1 or 0) - (input.left and 1 or 0)
	self.x = self.x + direction * SPEED * delta
	if input.jump and self.y >= self.floor then
		self.velocityY = -JUMP_SPEED
	end
	self.velocityY = self.velocityY + GRAVITY * delta
	self.y = math.min(self.y + self.velocityY * delta, self.floor)
end

return {Name}
`,
  },
  in3d: `class_name {Name}
extends CharacterBody3D

@export var speed: float = 5.0
@export var jump_speed: float = 4.5

var gravity: float = ProjectSettings.get_setting("physics/3d/default_gravity")


func _physics_process(delta: float) -> void:
	if not is_on_floor():
		velocity.y -= gravity * delta
	elif Input.is_action_just_pressed("{jumpKey}"):
		velocity.y = jump_speed
	var way: Vector2 = Input.get_vector("{left}", "{right}", "{forward}", "{back}")
	var direction: Vector3 = transform.basis * Vector3(way.x, 0.0, way.y)
	velocity.x = direction.x * speed
	velocity.z = direction.z * speed
	move_and_slide()
`,
};
