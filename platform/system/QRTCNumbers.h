#pragma once

/// As long as such an object lives, its thread reads and writes numbers with a point, whatever the language of the system is.
class QRTCNumbers
{
public:
    QRTCNumbers();
    ~QRTCNumbers(); ///< the thread has its former locale again
    QRTCNumbers(const QRTCNumbers&) = delete;
    QRTCNumbers& operator=(const QRTCNumbers&) = delete;

private:
    void* _former;  // what this thread used
    void* _pointed; // the same with the numbers of the C locale
};
