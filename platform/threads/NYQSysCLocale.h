#pragma once

struct NYQSysCLocale
{
    /// While it lives, this thread reads and writes numbers with a point; no other thread and no other part of the
    /// locale changes. Guards nest. New code takes std::from_chars and std::to_chars, which need none.
    class ThreadLC
    {
    public:
        ThreadLC();
        ThreadLC(const ThreadLC&) = delete;
        ThreadLC& operator=(const ThreadLC&) = delete;
        ~ThreadLC();

    private:
        void* _former;
        void* _own;
    };
};
